#include <cstdint>
#include <iostream>
#include <vector>

#include <boost/filesystem/directory.hpp>
#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

/// Stands in for libFuzzer: gives a target the files of one folder.
int main(int, char** arguments) {
    for (const auto& input : boost::filesystem::directory_iterator(arguments[1])) {
        std::cout << input.path().filename().string() << std::endl;
        const std::string content = ReadFileContents(input.path());
        const std::vector<std::uint8_t> bytes(content.begin(), content.end());  // no NUL hides behind them
        LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
    }
}
