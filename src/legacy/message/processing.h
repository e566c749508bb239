#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <dunex/identifiers.h>
#include <dunex/plain_types.h>

#include "api/plain/error_codes.h"
#include "api/tree/owned_tree.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/message/grammar/message_grammar.h"
#include "shared/message_view/message_view.h"

// What the operations of the back-end ask about messages. The answers stand in the folders that the headings
// name.

namespace Legacy {

/// A message of an open catalogue. Operations within others pass it on, so that a catalogue is opened once.
struct OpenMessage {
    OpenMessage(const Catalogue& of, const Model::Message& message)
        : catalogue(of), stored(message), grammar(of.Get<MessageGrammar>(message)) {}

    const Catalogue& catalogue;
    const Model::Message& stored;
    const MessageGrammar& grammar;  ///< with the index and the class
};

// ---- text/

struct ParseOptions {
    int firstSet = 0, lastSet = 0;  ///< rows of the definition; 0 and 0 for all
    bool keepUnrecognised = false;  ///< lines that no set of the message fits become sets, too
    bool buildComponents = false;   ///< a node for each component of a composite field
    bool reportWarnings = false;    ///< also findings that do not keep the message from being read
};

/// Reads a text. There is no tree when the status is kNoTree; with kInvalid sets are missing or out of order,
/// with kOnlyWarnings something is wrong in fields.
int ParseText(const OpenMessage& message, std::string_view text, const ParseOptions& options,
              std::vector<Finding>& found, Dunex::Engine::OwnedTree& tree);

struct ValidateOptions {
    int firstSet = 0, lastSet = 0;
    LayoutFindings layout = LayoutFindings::All;
    bool keepUnrecognised = false;
    bool sequence = false;     ///< of the sets
    bool values = false;       ///< fields, and values that the catalogue forces
    bool rules = false;        ///< everything
    bool stopAtFirst = false;  ///< behind the first stage that finds errors
};

/// Finds what is wrong with a text, nothing left out, in place of what was found before. The status says only
/// whether that could be done.
int ValidateText(const OpenMessage& message, std::string_view text, const ValidateOptions& options,
                 std::vector<Finding>& found);

// ---- check/

/// Takes out what hosts of an operation do not get.
void KeepLayoutFindings(std::vector<Finding>& found, LayoutFindings kept);

/// The status that findings add up to. Those that it does not keep are taken out.
int GradeFindings(std::vector<Finding>& found, bool keepCompositeValues, bool reportWarnings);

/// Finds what is wrong with a tree, by the options of ValidateMsg. The tree may be the content of the segment
/// that the row `segmentStart` opens.
int ValidateTree(const OpenMessage& message, const Dunex::Engine::MtfNode* tree, int options,
                 int segmentStart, int firstSet, int lastSet, std::vector<Finding>& found);

// ---- write/

/// Writes a tree as text; kRequiredValueMissing when there is one, unless `complete` says that this does not
/// matter.
int FormatText(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree, bool complete,
               std::string& text);
/// Whether that text would have more lines than this.
bool HasMoreLines(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree, int lines);

/// The tree with the numbers of the definition.
std::string FormatParseRepresentation(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree);

/// Whether the first rule of a message says that it has only one of its first two sets.
bool FirstRowsExclude(const Model::Class& messageClass, const Model::Message& message);
/// What could be inserted into a tree, or into an empty message for null.
Owned<GHOST_ITEM_T> ListGhosts(const MessageGrammar& message, const Dunex::Engine::MtfNode* tree,
                               bool firstRowsExclude);

// ---- xml/

/// A message for code that serves both back-ends. It lasts as long as the catalogue is open.
Shared::MessageView ViewOf(const Catalogue& catalogue, const Model::Message& message);

/// Other statuses than 0 come with one finding, about the place at which the reading has ended.
int ParseXml(const OpenMessage& message, std::string_view text, bool buildComponents,
             std::vector<Finding>& found, Dunex::Engine::OwnedTree& tree);
/// By the options of FormatMsg.
int FormatXml(const OpenMessage& message, const Dunex::Engine::MtfNode* tree, int options, std::string& xml);

// ---- binary/

int ParseBinary(const OpenMessage& message, std::string_view data, std::vector<Finding>& found,
                Dunex::Engine::OwnedTree& tree);
int FormatBinary(const OpenMessage& message, const Dunex::Engine::MtfNode* tree, std::string& data);

// ---- identify/

/// The messages of all catalogues that the text may be, in any form: 0, kNotIdentified or kSeveralCandidates.
int IdentifyMessage(std::string_view text, std::vector<Dunex::Engine::MsgId>& candidates);

struct ExtractedParts {
    std::string_view before, content, after;
};

/// Finds a message in a longer text. Without an id any text message is none.
std::optional<ExtractedParts> ExtractMessage(std::string_view text, const Dunex::Engine::MsgId* message,
                                             bool binary);

}  // namespace Legacy
