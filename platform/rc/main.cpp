// The resource compiler: makes an object file of resource text, for any program or shared object to
// link.
//
//     vantrel-rc [-I FOLDER] [-D NAME[=VALUE]] [-M DEPENDENCIES] -o OBJECT FILE...
//
// The variable CXX names the compiler whose preprocessor is used.
//
// A type library is only checked, and copied to the place that -o names:
//
//     vantrel-rc -o LIBRARY.tlb FILE.tlb

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <unistd.h>

#include "ole/automation/interfacetext.h"
#include "rc/object.h"
#include "rc/reading.h"
#include "rc/resources.h"

namespace {

struct Options {
    std::string preprocessor;  // as a command, with its arguments
    std::vector<std::filesystem::path> folders;
    std::string dependencies;
    std::string object;
    std::vector<std::string> files;
};

std::string Quoted(const std::string& argument) {
    std::string quoted = " '";
    for (char c : argument)
        quoted += c == '\'' ? "'\\''" : std::string(1, c);
    return quoted + "'";
}

bool ReadOptions(int count, char** arguments, Options& options) {
    const char* compiler = std::getenv("CXX");
    options.preprocessor = compiler ? compiler : "c++";
    options.preprocessor += " -E -w -x c++ -std=c++20 -D RC_INVOKED";
    for (int i = 1; i < count; ++i) {
        std::string argument = arguments[i];
        if (!argument.starts_with('-')) {
            options.files.push_back(argument);
            continue;
        }
        std::string value = argument.size() > 2 ? argument.substr(2)
                            : ++i < count       ? arguments[i]
                                                : "";
        switch (argument[1]) {
        case 'I': options.folders.push_back(value); [[fallthrough]];
        case 'D': options.preprocessor += Quoted(argument.substr(0, 2) + value); break;
        case 'M': options.dependencies = value; break;
        case 'o': options.object = value; break;
        default: return false;
        }
    }
    return !options.object.empty() && !options.files.empty();
}

std::string Preprocess(const Options& options, const std::string& path) {
    std::string command = options.preprocessor;
    rc::TextReader reader(options.folders);
    std::unique_ptr<FILE, int (*)(FILE*)> converted(nullptr, std::fclose);
    if (std::optional<std::string> text = reader.Convert(path)) {
        converted.reset(std::tmpfile());
        if (!converted || std::fputs(text->c_str(), converted.get()) < 0 ||
            std::fflush(converted.get()) != 0)
            throw std::runtime_error("There is no room for temporary files");
        for (const std::string& folder : reader.GetFolders())
            command += " -iquote" + Quoted(folder);
        command += " - </proc/" + std::to_string(getpid()) + "/fd/" +
                   std::to_string(fileno(converted.get()));
    } else {
        command += Quoted(path);
    }
    FILE* output = popen(command.c_str(), "r");
    std::string text;
    char buffer[0x10000];
    while (size_t size = output ? std::fread(buffer, 1, sizeof buffer, output) : 0)
        text.append(buffer, size);
    if (!output || pclose(output) != 0)
        throw std::runtime_error("The preprocessor has failed");
    return text;
}

void WriteFile(const std::string& path, const std::string& content) {
    std::ofstream file(path, std::ios::binary);
    if (!(file << content).flush())
        throw std::runtime_error("Cannot write " + path);
}

// As build tools read it: the object file, then each file that it was made from.
std::string ListDependencies(const std::string& object, const std::set<std::string>& files) {
    std::string list = object + ':';
    for (const std::string& file : files) {
        list += " \\\n ";
        for (char c : file)
            list += c == ' ' ? "\\ " : std::string(1, c);
    }
    return list + '\n';
}

void CheckTypes(const Options& options) {
    const std::string& path = options.files[0];
    std::ifstream file(path, std::ios::binary);
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    if (!file)
        throw std::runtime_error("Cannot read " + path);
    try {
        platform::ReadInterfaceText(text);
    } catch (const platform::InterfaceMistake& mistake) {
        throw rc::Mistake({path, mistake.line}, mistake.what());
    }
    WriteFile(options.object, text);
}

void Compile(const Options& options) {
    rc::ResourceList resources(options.folders);
    std::set<std::string> files;
    for (const std::string& path : options.files) {
        rc::Source source(Preprocess(options, path));
        resources.Compile(source);
        files.insert(source.GetFiles().begin(), source.GetFiles().end());
    }
    files.insert(resources.GetFiles().begin(), resources.GetFiles().end());
    WriteFile(options.object, rc::MakeObjectFile(resources.Finish()));
    if (!options.dependencies.empty())
        WriteFile(options.dependencies, ListDependencies(options.object, files));
}

}  // namespace

int main(int count, char** arguments) {
    Options options;
    if (!ReadOptions(count, arguments, options)) {
        std::cerr
            << "vantrel-rc [-I FOLDER] [-D NAME[=VALUE]] [-M DEPENDENCIES] -o OBJECT FILE...\n";
        return 2;
    }
    try {
        if (options.files[0].ends_with(".tlb"))
            CheckTypes(options);
        else
            Compile(options);
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
