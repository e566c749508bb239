#pragma once

#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>

#include <gtest/gtest.h>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/message/processing.h"
#include "support/opened_catalogue.h"

namespace Legacy {

/// The messages of the sample catalogue, and its texts.
class SampleMessages : public testing::Test {
protected:
    static void SetUpTestSuite() { sample_ = new OpenedCatalogue(SampleCatalogue()); }
    static void TearDownTestSuite() { delete sample_; }

    static OpenMessage Open(std::string_view id, std::string_view className,
                            const OpenedCatalogue& catalogue = *sample_) {
        const Model::Message* message = catalogue->Root().messages.Find(id, className);
        if (!message) throw std::invalid_argument("no message " + std::string(id));
        return {*catalogue, *message};
    }

    static std::string Sample(const std::string& name) {
        std::ifstream file(DUNEX_SOURCE_DIR "/examples/catalogue/messages/" + name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    static inline OpenedCatalogue* sample_ = nullptr;
};

}  // namespace Legacy
