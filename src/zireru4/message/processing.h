#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>

#include "api/plain/ownership.h"
#include "api/tree/owned_tree.h"
#include "zireru4/message/validation_error.h"
#include "zireru4/sn/evaluation/phrases.h"
#include "zireru4/store/definition/standard.h"
#include "zireru4/store/schema_manager.h"

// What the back-end asks about messages. The answers stand in identification.cpp, parsing.cpp,
// validation.cpp, ghost_helper.cpp, buffer_split.cpp and legal_characters.cpp. Messages are written by
// Formatter and FormatXml.

namespace Zireru4 {

/// The messages that the text may be, exact matches alone when there are any. True for every text that is
/// XML, and when there are candidates.
bool IdentifyMessage(std::string_view text, const OpenStores& stores,
                     std::vector<Dunex::Engine::MsgId>& candidates);

enum class MessageForm { Text = 0, Xml = 1 };

struct ParseResult {
    Dunex::Engine::OwnedTree tree;  ///< empty when the text cannot be read
    MessageForm form = MessageForm::Text;
    std::unique_ptr<NodeLocations> locations;  ///< null for XML
};

struct ParseOptions {
    /// Automaton numbers of the part that is read; with one of them 0 all of the message.
    int first = 0;
    int last = 0;
    bool acceptUnrecognised = false;  ///< lines that no set of the message fits become sets, too
};

/// Reads the XML form of the message if the text is that, and else its lines.
ParseResult ParseMessage(std::string_view text, const Definition::MessageFormat& format,
                         ValidationErrors& errors, const ParseOptions& options = {});
ParseResult ParseMessageAs(MessageForm form, std::string_view text, const Definition::MessageFormat& format,
                           ValidationErrors& errors, const ParseOptions& options = {});

/// The words of rule texts, by their numbers.
using SN::PhraseTable;

struct ValidationOptions {
    /// Automaton numbers. With a last one only that part of the message is checked, and no rule.
    int first = 0;
    int last = 0;
    bool reportEmptyRequiredFields = false;
    bool longNames = false;
    bool upperCaseNames = false;
};

/// True when neither the checks of the tree nor, for a right tree, the rules of the message found a problem.
bool ValidateMessage(const Definition::MessageFormat& format, const Dunex::Engine::MtfNode* tree,
                     ValidationErrors& errors, const PhraseTable& phrases, const ValidationOptions& options,
                     NodeLocations* locations);

/// What could be inserted into the tree, or into an empty message for null. Release it with F_GHOST_ITEM_T.
Owned<GHOST_ITEM_T> ListGhosts(const Definition::MessageFormat& format, const Dunex::Engine::MtfNode* tree);

struct ExtractedParts {
    std::string_view before, content, after;
};

/// The standard of the message with which a text begins; null when nobody knows it.
using IdentifyStandard = std::function<const Definition::Standard*(std::string_view text)>;

/// Finds a message in a longer text. One that nobody knows reaches to the last "//".
std::optional<ExtractedParts> ExtractMessage(std::string_view text, const IdentifyStandard& identify);

/// The characters that a field of this format may hold, for people.
std::string DescribeLegalCharacters(const Definition::FieldFormat& format);

/// The same characters one by one.
std::string GetLegalCharacterSet(const Definition::FieldFormat& format);

}  // namespace Zireru4
