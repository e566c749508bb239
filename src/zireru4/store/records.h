#pragma once

#include <cstdint>
#include <functional>

#include <dunex/identifiers.h>

#include "api/plain/record_state.h"
#include "zireru4/store/stored.h"

namespace Zireru4 {

struct TemplateData {
    explicit TemplateData(Heap* heap) : name(heap), description(heap), book(heap), fileName(heap) {}
    void CopyFrom(const TemplateData& other);  ///< out of any store
    bool IsOwn() const { return type == 'I'; }

    char type = 'M';  ///< 'M' made by the import, 'I' a user's own
    std::int32_t number = 0;
    std::int32_t usageCount = 0;
    std::int32_t lastUsed = 0;  ///< seconds since 1970
    Text name;                  ///< of type 'M': the message's MTF id
    Text description;           ///< of type 'M': the message's identifier
    Text book;                  ///< "shared" for type 'M'; empty for a user's own
    Text fileName;              ///< empty until a template has been saved
};

/// What hosts have decided about a message.
struct MessageMarks {
    RecordState state = RecordState::Active;
    std::uint32_t validFrom = 0;  ///< seconds since 1970, up to 2106; 0: no limit
    std::uint32_t validTo = 0;
    bool enabled = true;
};

struct MessageData : MessageMarks {
    explicit MessageData(Heap* heap);
    ~MessageData();  ///< ends its templates, too

    MessageMarks& Marks() { return *this; }
    bool IsActive() const;  ///< state and validity dates
    /// Ends those for which that is true. It is asked once about each.
    void RemoveTemplates(const std::function<bool(const TemplateData&)>& isMeant);

    Text name;  ///< the MTF id by which hosts name the message
    Text identifier;
    Text xmlName;
    List<Ref<TemplateData>> templates;
};

/// Which fields of an identifying set carry what; each a list of field numbers from 1.
struct IdentifyingFields {
    explicit IdentifyingFields(Heap* heap);

    List<std::int32_t> messageName, standardName, version, freeText;
};

/// One schema set that was imported. Its definition and its schemas have a folder of their own.
struct ImportData {
    explicit ImportData(Heap* heap) : folder(heap), schemaSet(heap), messages(heap) {}

    bool Defines(std::string_view message) const;  ///< ignores case

    Text folder;             ///< a name in the baseline folder
    Text schemaSet;          ///< the next edition of this set takes its place
    List<Text> messages;     ///< that it defines
    bool isRefused = false;  ///< its schemas are damaged, or this engine cannot use them
};

/// The root of a schema data store: one imported baseline.
struct SchemaData {
    static constexpr char kStoredAs[] = "SchemaData";
    static constexpr std::uint32_t kLayout = 2;

    explicit SchemaData(Heap* heap);

    MessageData* FindMessage(std::string_view name) const;  ///< ignores case; null when none
    MessageData* FindExactly(std::string_view name) const;  ///< the same with case
    const IdentifyingFields* FindIdentifyingFields(std::string_view setIdentifier) const;
    MessageData& AddMessage();
    TemplateData& AddTemplate(MessageData& message);  ///< with the next number

    bool IsOf(const Dunex::Engine::SchemaReference& identity) const {
        return organization == identity.organization && version == identity.version &&
               standard == identity.standard;
    }

    /// The import that judges the message: the last one that defines it. Null when none does.
    const ImportData* FindImport(std::string_view message) const;
    const ImportData* FindImportIn(std::string_view folder) const;
    const ImportData* FindImportOf(std::string_view schemaSet) const;
    void RemoveUndefinedMessages();  ///< those that no import defines any more

    /// Those of a message when this store takes the place of the accepted one: an import makes its messages
    /// active, and all else stays as hosts have decided.
    MessageMarks MarksAfter(const SchemaData& accepted, const MessageData& message) const;
    /// Makes a store that was imported again hold the marks of the one before, and the numbers and uses of
    /// its templates: hosts keep ids.
    void TakeMarksFrom(const SchemaData& before);

    RecordState state{};  ///< 0 until an import has filled the record
    bool isAccepted = false;
    std::int32_t templateCounter = 0;  ///< the last template number given out
    Text zoroId;  ///< the BaseNamespace: the catalogue id by which hosts name the baseline
    Text title;   ///< standard, blank, version: the class name in message ids
    Text organization, standard, version, description, targetNamespace, xmlLang;
    List<Ref<MessageData>> messages;
    List<ImportData> imports;                      ///< those that count, the last one last
    TextMap<IdentifyingFields> identifyingFields;  ///< by set identifier
};

// Stops whoever forgets the layout number; the compiler tells both sums.
static_assert(kTotalSize<SchemaData, MessageData, TemplateData, ImportData, IdentifyingFields> == 896,
              "A struct has changed that lies with SchemaData: raise kLayout, then put the new sum here.");

}  // namespace Zireru4
