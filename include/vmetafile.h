// Metafiles: drawings that are kept as the operations that made them, and shown at any size.
//
//     VMetafile chart;
//     VCanvas* canvas = chart.Create(nullptr, nullptr, nullptr, nullptr, nullptr);
//     canvas->DrawEllipse(VRect(0, 0, 100, 100), true);
//     chart.Close(true);
//     chart.Play(page, VRect(50, 50, 400, 400));
#pragma once

#include "vforward.h"
#include "vobject.h"

#pragma GCC visibility push(default)

class VMetafileReference;

// Copies share the metafile, or the recording that it becomes.
class VMetafile : public VObject {
    VCLASS(VMetafile, VObject)
public:
    // Starts a recording into memory, or as Create does.
    VMetafile() { Create(nullptr, nullptr, nullptr, nullptr, nullptr); }
    VMetafile(const char* file, const char* picture, const char* application,
              const VInfoCanvas* device, const VRect* frame) {
        Create(file, picture, application, device, frame);
    }
    explicit VMetafile(HENHMETAFILE handle, bool owns) { Create(handle, owns); }
    VMetafile(const VMetafile& other) : VObject(other) { Create(other); }
    ~VMetafile() override { Clear(); }
    VMetafile& operator=(const VMetafile& other) {
        Create(other);
        return *this;
    }

    // Starts a recording and returns the canvas to draw on, which belongs to the metafile and lasts
    // until Close; null when it can't start. It goes into a file, or into memory without one. The
    // names describe it. The frame, in hundredths of a millimetre on the device, is what fills the
    // rectangle that it is played into; without one, all that was drawn.
    VCanvas* Create(const char* file, const char* picture, const char* application,
                    const VInfoCanvas* device, const VRect* frame);
    // These take a metafile that exists, and return null. An owned one is deleted with the last
    // copy.
    VCanvas* Create(HENHMETAFILE handle, bool owns);
    VCanvas* Create(const VMetafile& other);
    void Clear();

    // Ends the recording, if there is one. Whether there is a metafile now.
    bool Close(bool owns);

    // Whether the file holds a metafile. A loaded one isn't owned, and stays in memory until the
    // program ends, unless it is taken over: chart.Create(chart.RelinquishHandle(), true).
    bool Load(const char* file);
    // A metafile of its own, which the caller deletes, in a file or in memory; null on failure. A
    // recording is ended first.
    VMetafile* Copy(const char* file);

    bool Play(const VCanvas& canvas, const VRect& rect) const;

    // Null while recording.
    HENHMETAFILE GetHandle() const;
    bool GetValid() const { return GetHandle(); }
    // Leaves the metafile to the caller, and all copies without one.
    HENHMETAFILE RelinquishHandle();

private:
    VCanvas* Take(VMetafileReference* reference);

    VMetafileReference* fReference = nullptr;
};

#pragma GCC visibility pop
