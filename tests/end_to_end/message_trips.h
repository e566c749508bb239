#pragma once

#include <string>
#include <string_view>

#include <dunex/engine.h>

// Messages on their way through the engine: text to tree, tree to text and XML, and back.

inline void ImportStandard(const std::string& schemas) {
    Dunex::Engine::UpdateSchemasIfNeeded(nullptr);
    Dunex::Engine::ImportMissionFile(nullptr, schemas.c_str(), true);
}

/// The standard of the examples.
inline void ImportSampleStandard() {
    ImportStandard(DUNEX_SOURCE_DIR "/examples/standard/schema/messages.xsd");
}

/// The legacy catalogue of the examples.
inline void ImportSampleCatalogue() {
    ImportStandard(DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID");
}

/// The engine only reads it.
inline RAW_T AsRaw(const std::string& text) {
    return {static_cast<std::uint32_t>(text.size()), const_cast<char*>(text.data())};
}

struct MessageReading {
    Dunex::Engine::ErrorListHandle errors;
    Dunex::Engine::TreeHandle tree;
    char form = 0;
};

/// One message of the sample standard, of which texts are read and written.
class MessageTrips {
public:
    explicit MessageTrips(const Dunex::Engine::MsgId& message, bool keepUnrecognised = false)
        : message_(message), keepUnrecognised_(keepUnrecognised) {}

    MessageReading Read(std::string text, int options = 0) const {
        const auto answer =
            Dunex::Engine::ParseMsg(&message_, options, 0, 0, AsRaw(text), keepUnrecognised_, nullptr);
        return {answer.get<0>(), answer.get<1>(), answer.get<2>()};
    }

    std::string Write(const Dunex::Engine::TreeHandle& tree, char form, bool wrapLines = false) const {
        const auto text =
            Dunex::Engine::FormatMsg(&message_, tree.get(), 0, wrapLines, form, nullptr).get<0>();
        return text ? std::string(text->buffer, text->length) : std::string();
    }

    /// What must hold for any text, however damaged. Answers what does not, or an empty text.
    std::string FindFault(const std::string& text) const {
        const MessageReading first = Read(text);
        constexpr std::string_view kBlanksAndMarkers("\0 \t\n\v\f\r\xEF\xBB\xBF\xC2\xA0/", 13);
        const bool hasNoSet = text.find_first_not_of(kBlanksAndMarkers) == text.npos;
        const bool hasStatusAlone = hasNoSet || (IsLegacy() && first.form == 'x');
        if (!first.tree) return first.errors || hasStatusAlone ? "" : "Neither a tree nor an error.";

        const std::string written = Write(first.tree, 't');
        const MessageReading second = Read(written);
        const bool mayChange = MayChangeWhenWritten(first);
        if (!second.tree) return mayChange ? "" : "What was written cannot be read:\n" + written;
        if (!mayChange && PlacesOf(second.tree.get()) != PlacesOf(first.tree.get())) {
            return "Sets have changed places, from " + PlacesOf(first.tree.get()) + "\nto " +
                   PlacesOf(second.tree.get()) + "\nin\n" + written;
        }

        const std::string again = Write(second.tree, 't');
        const std::string lastly = Write(Read(again).tree, 't');
        const bool isSame = IsLegacy() ? WithoutBlanks(lastly) == WithoutBlanks(again) : lastly == again;
        if (!isSame && !MayChangeWhenWritten(second)) {
            return "The text goes on changing:\n" + again + "\n--- then\n" + lastly;
        }

        const std::string xml = Write(first.tree, 'x');
        if (Read(xml).form == 'x') return "";
        return "The XML cannot be read:\n" + xml;
    }

    /// The numbers of sets and segments, such as "1 2 3(3 4)".
    static std::string PlacesOf(const Dunex::Engine::MtfNode* node) {
        using Dunex::Engine::MtfNodeKind;
        std::string places;
        for (; node; node = node->next) {
            if (!places.empty()) places += ' ';
            places += std::to_string(node->GetProd());
            if (node->GetKind() == MtfNodeKind::Segment)
                places += "(" + PlacesOf(node->GetFirstChild()) + ")";
        }
        return places;
    }

private:
    /// - A marker in a value is written as it is, and ends the field or the set when it is read.
    /// - A word before a colon is taken for a descriptor, and goes when the field has no such format. In a
    ///   table also the blanks in front of a value that begins with one.
    /// - The first word of an unrecognised line gets a field marker behind it, which may make it a set.
    ///
    /// In legacy catalogues also a marker at the end of a value, free text of blank lines alone, which is no
    /// value once it is written, and a value that is too long for its line: it is written below the name of
    /// its set, where free text begins.
    bool MayChangeWhenWritten(const MessageReading& reading) const {
        const char* const marker = reading.form == 'x' ? "/" : "//";
        return HasAny(reading.tree.get(), [&](const Dunex::Engine::MtfNode& node) {
            if (node.GetProd() == 995) return true;
            if (node.GetKind() < Dunex::Engine::MtfNodeKind::CompositeValue) return false;
            const std::string value = Dunex::Engine::GetMtfNodeValue(&node);
            const bool isBlank = !value.empty() && WithoutBlanks(value).empty();
            const bool isLegacyCase =
                isBlank || value.starts_with('/') || value.ends_with('/') || HasLongLine(value);
            if (IsLegacy() && isLegacyCase) return true;
            if (value.find(marker) != value.npos || value.starts_with(':')) return true;
            return reading.errors && value.find(':') != value.npos;
        });
    }

    bool IsLegacy() const { return message_.zoroId < "A"; }

    /// Long lines are broken anew with each writing, and of several blank lines around free text one goes.
    static std::string WithoutBlanks(std::string text) {
        std::erase_if(text, [](char c) { return c == ' ' || c == '\n' || c == '\r'; });
        return text;
    }

    static bool HasLongLine(std::string_view value) {
        constexpr std::size_t kMostCharacters = 69;
        for (; value.size() > kMostCharacters; value.remove_prefix(value.find('\n') + 1))
            if (value.find('\n') > kMostCharacters) return true;
        return false;
    }

    template <class Condition> static bool HasAny(const Dunex::Engine::MtfNode* node, Condition isMeant) {
        for (; node; node = node->next) {
            const bool isValue = node->GetKind() >= Dunex::Engine::MtfNodeKind::CompositeValue;
            if (isMeant(*node) || (!isValue && HasAny(node->GetFirstChild(), isMeant))) return true;
        }
        return false;
    }

    const Dunex::Engine::MsgId message_;
    const bool keepUnrecognised_;
};
