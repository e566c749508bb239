#include "legacy/catalogue/help/page_store.h"

#include <fstream>
#include <stdexcept>

#include <boost/filesystem/operations.hpp>

#include "runtime/files.h"
#include "runtime/log.h"
#include "runtime/source_location.h"

namespace Legacy {
namespace {

struct ListFile {
    const char *name, *content;
};
constexpr ListFile kLists[] = {{"spHtml.tmp", "sets"}, {"fpHtml.tmp", "fields"}};

std::size_t ListOf(const HelpTopic& topic) {
    return topic.kind == HelpTopic::Set ? 0 : 1;
}

/// Nobody sees half a page. To flush each one would take most of the time, and they can be made again.
void WriteFile(const boost::filesystem::path& unfinished, const boost::filesystem::path& file,
               const std::string& html) {
    std::ofstream stream(unfinished.string(), std::ios::binary);
    stream << html;
    stream.close();
    if (!stream) throw std::runtime_error("cannot write " + unfinished.string());
    rename(unfinished, file);
}

}  // namespace

PageStore::PageStore(const boost::filesystem::path& catalogueFolder, Pages* pages)
    : folder_(catalogueFolder), pages_(pages) {
    if (pages_) return;
    for (std::size_t i = 0; i < lists_.size(); ++i) {
        std::ifstream lines((folder_ / kLists[i].name).string());
        for (std::string key; std::getline(lines, key);) lists_[i][key] = true;
    }
}

bool PageStore::Has(const HelpTopic& topic) const {
    if (topic.kind == HelpTopic::Message) return false;
    const auto& list = lists_[ListOf(topic)];
    const auto known = list.find(KeyOf(topic));
    if (known == list.end()) return false;
    if (pages_ || !known->second) return true;
    // When the power fails, the lists are on the disk before the pages.
    boost::system::error_code error;
    return file_size(folder_ / HelpFileOf(topic), error) > 0 && !error;
}

void PageStore::Add(const HelpTopic& topic, const std::string& html) {
    const bool isWritten = Write(HelpFileOf(topic), html);
    if (topic.kind != HelpTopic::Message) lists_[ListOf(topic)][KeyOf(topic)] = isWritten;
}

bool PageStore::Write(const std::string& file, const std::string& html) const try {
    if (pages_) {
        (*pages_)[file.substr(file.rfind('/') + 1)] = html;
    } else {
        create_directories((folder_ / file).parent_path());
        WriteFile(folder_ / "page.new", folder_ / file, html);
    }
    return true;
} catch (const std::exception& failure) {
    Log_WriteAt(Here(), "Could not write the help page %s: %s", file.c_str(), failure.what());
    return false;
}

void PageStore::SaveLists() const {
    if (pages_) return;
    for (std::size_t i = 0; i < lists_.size(); ++i) {
        std::string keys;
        for (const auto& [key, isWritten] : lists_[i]) {
            if (isWritten) keys += key + '\n';
        }
        try {
            WriteWholeFile(folder_ / kLists[i].name, keys);
        } catch (const std::exception& failure) {
            Log_WriteAt(Here(), "Could not write %s processed (Not fatal): %s", kLists[i].content,
                        failure.what());
        }
    }
}

}  // namespace Legacy
