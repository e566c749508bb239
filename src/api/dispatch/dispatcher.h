#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "api/back_end/back_ends.h"
#include "shared/error_texts/sentence.h"

namespace Dunex::Engine {

/// Stands between the exported functions and the back-ends. Here is what joins or improves the answers of
/// both; all else is asked of the back-end that the id of the catalogue names:
///
///     Dispatcher::Call()->BackEndOf(set).GetSetDef(set)
class Dispatcher {
public:
    using Path = BackEnd::Path;

    /// Lives as long as an exported call. All that the call asks sees one state of the definitions: the
    /// outermost one takes over what other processes have changed. Those inside, which a host makes from its
    /// progress object, leave alone what the outer one is working with.
    class Frame {
    public:
        explicit Frame(Dispatcher& dispatcher);
        Frame(const Frame&) = delete;
        Frame& operator=(const Frame&) = delete;
        ~Frame() { --dispatcher_.openCalls_; }

        Dispatcher* operator->() const { return &dispatcher_; }

    private:
        Dispatcher& dispatcher_;
    };

    /// The dispatcher of the process. A back-end must not call this: it may still be in the making.
    static Frame Call();

    explicit Dispatcher(BackEnds backEnds);

    BackEnd& Legacy() const { return *backEnds_.legacy; }
    BackEnd& Standards() const { return *backEnds_.standards; }
    BackEnd& BackEndOf(const std::string& catalogueId) const;
    BackEnd& BackEndOf(const MsgId& id) const { return BackEndOf(id.zoroId); }
    /// That of standards for null.
    BackEnd& BackEndOf(const MsgId* id) const { return id ? BackEndOf(*id) : Standards(); }
    /// For null the first one that knows the text.
    BackEnd& BackEndOf(const MsgId* message, std::string_view text);

    // ---- Messages

    /// True when the text names a message of a standard. The first three texts of `standard` then are the
    /// name of the message, the standard and the version; else they are empty. Throws ZOLT::Exception for an
    /// XML document in a namespace of no known form.
    bool IdentifyText(std::string_view text, SchemaReference& standard);

    /// The messages that a text may be. The status says whether it is one, kNotIdentified or
    /// kSeveralCandidates.
    Answer<std::unique_ptr<MessageIdList>> IdentifyMsg(std::string_view text, SchemaReference& standard);

    /// The best answer of the back-ends; kNoTree when none knows the message.
    MessageAnswer IdentifyAndValidateMsg(std::string_view text, int options, SchemaReference& standard,
                                         bool identifyOnly);

    /// Finds a message in a longer text; kNoText when there is none.
    Answer<MessageParts> ExtractBuffer(std::string_view text, const MsgId* message, bool binary);

    /// The message in plain words. Without a message the text must say which it is.
    Answer<OptionalText> BuildLongVers(const MsgId* message, std::string_view text);
    /// Nothing when the error has no text.
    OptionalText GenerateErrorDesc(const std::string& catalogueId, MSG_ERRORCODE_LIST_T* error,
                                   const MESSAGE_DEFINITION_T* definition,
                                   const Shared::SentenceOptions& options);
    /// The text of an error, or a phrase of a back-end.
    void SetErrorString(unsigned code, const char* text);

    // ---- Catalogues

    Answer<CatalogueList> GetAllZoroList();
    int SaveAllZoroList(const CatalogueList& catalogues);
    Answer<bool> UpdateSchemas(MtfProgress* progress);

    /// What a package needs of both back-ends, of the one after the other until the host stops it. The
    /// parameters are those of the back-ends.
    BackEnd::Texts ExportToFolder(const Path& folder, const BackEnd::Texts& items,
                                  BackEnd::Texts& exportedCatalogues, MtfProgress* progress, bool& proceed);

    /// Imports a file, or all importable files of a folder together; else kNotImportable or kStoppedByHost.
    Answer<CatalogueList> ImportFile(MtfProgress* progress, const std::string& path, bool accept);

    // ---- Templates

    Answer<std::unique_ptr<MtfTemplateList>> GetMtfTemplateList(char kind, const MessageIdList* messages,
                                                                int options);
    /// The content with the catalogue and the class of the id.
    Answer<std::unique_ptr<MtfTemplate>> GetMtfTemplate(const TemplateId& id);
    /// The text of a template file. It arrives also when a back-end failed.
    Answer<std::string> FormatTemplate(const MtfTemplateFile* templates);
    /// kNothingFound when there is no template in the text.
    Answer<std::unique_ptr<MtfTemplateFile>> ParseTemplate(std::string_view text);

private:
    /// Those that may know the text: that of standards alone when IdentifyText is true.
    std::span<BackEnd* const> BackEndsFor(std::string_view text, SchemaReference& standard);

    MsgId MsgIdFromMsgidSet(std::string_view namingSet);
    /// The first XML document that is a message of either back-end.
    Answer<MessageParts> ExtractXml(std::string_view text);

    BackEnds backEnds_;
    std::array<BackEnd*, 2> inOrder_;  ///< both, as they are asked: legacy, then standards
    int openCalls_ = 0;
    Shared::ErrorTexts errorTexts_;
};

}  // namespace Dunex::Engine
