#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "legacy/catalogue/answers/identification.h"

namespace Legacy {

/// The messages of a catalogue by their ids and by their names in XML:
/// catalogue.Get<MessageIds>(catalogue.Root()).
class MessageIds {
public:
    MessageIds(const Catalogue& catalogue, const Model::Catalogue& root);

    using Messages = std::vector<const Model::Message*>;  ///< in the order of the catalogue
    const Messages& WithId(std::string_view id) const { return Find(byId_, id); }
    const Messages& WithXmlName(const std::string& name) const { return Find(byXmlName_, name); }

private:
    template <class Map> static const Messages& Find(const Map& messages, const typename Map::key_type& key) {
        static const auto& none = *new Messages;
        const auto found = messages.find(key);
        return found == messages.end() ? none : found->second;
    }

    std::unordered_map<std::string_view, Messages> byId_;
    std::unordered_map<std::string, Messages> byXmlName_;
};

/// The sets of a text, as the markers of a class show them. One serves all classes with the same markers. It
/// reads no further than it is asked, since most messages begin with their id.
class NotedSets {
public:
    struct Part {
        std::string_view text;
        bool beginsLine;  ///< and may name the next set
        bool goesOn;      ///< with the part before it: no marker stands between them
    };
    struct Set {
        std::string_view name;
        std::vector<Part> parts;  ///< of its fields
    };

    NotedSets(std::string_view text, const Model::Class& messageClass);

    /// Null behind the last set.
    const Set* At(std::size_t index);
    bool Has(std::string_view name);
    bool HasMarkersOf(const Model::Class& messageClass) const;
    bool HasEndMarker() const { return hasEndMarker_; }

private:
    bool ReadSet();

    const Model::Class& class_;  ///< the first one with these markers
    bool hasEndMarker_;          ///< else a set goes on in lines that begin with another marker
    std::string_view text_;      ///< what has not been read
    std::deque<Set> sets_;
    bool isRead_ = false;
};

/// The id of the message that one of the identifying sets of a class names, if it is one of the catalogue.
std::optional<std::string> FindMessageId(const Catalogue& catalogue, const ClassIndex::Entry& messageClass,
                                         NotedSets& noted);

}  // namespace Legacy
