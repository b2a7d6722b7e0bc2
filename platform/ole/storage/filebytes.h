#pragma once

#include <memory>
#include <string>

#include "objidl.h"
#include "ole/storage/bytes.h"

namespace platform {

// The bytes of a file that exists, locked against other writers, and against readers when it is
// for writing. The path is the file system's, here and below. Failures throw a StorageError.
std::unique_ptr<FileBytes> OpenFileBytes(const std::string& path, bool forWriting);

// A new file, which grows without a name, and takes that when it is published. Without a path it
// never has one.
std::unique_ptr<FileBytes> CreateFileBytes(const std::string& path, bool replaces);

// The caller's bytes.
std::unique_ptr<FileBytes> UseLockBytes(ILockBytes* bytes);

}  // namespace platform
