#include <cstdlib>
#include <iostream>

#include "examples/catalogue/sample_catalogue.h"
#include "support/mission_writer.h"

/// Writes the sample catalogue as a mission folder, in the form and version that the arguments name.
int main(int count, char** arguments) {
    using namespace Legacy::Mission;
    const std::string form = count > 2 ? arguments[2] : "text";
    const int version = count > 3 ? std::atoi(arguments[3]) : kNewestVersion;
    if (count < 2 || (form != "text" && form != "binary") || version < 1 || version > kNewestVersion) {
        std::cerr << "usage: write_sample_catalogue FOLDER [text|binary [VERSION]]\n";
        return 2;
    }
    WriteMissionFile(SampleCatalogue(), arguments[1], form == "text" ? Form::Text : Form::Binary, version);
}
