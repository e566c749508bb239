#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "legacy/catalogue/language/ranges.h"
#include "legacy/catalogue/load/steps.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "runtime/log.h"

// What the log of an import tells authors: whatever a mission file says is either done, or named there.

namespace Legacy {
namespace {

std::string NameOf(std::string_view id, std::string_view className) {
    return std::string(id) + " of class " + std::string(className);
}

bool Contains(std::string_view letters, char letter) {
    return letters.find(letter) != letters.npos;
}

/// What is read in another way than its author may think. Definitions with the same fault share a line of the
/// log.
class Remarks {
public:
    void Add(const std::string& owner, const std::string& fault) { owners_[fault].insert(owner); }

    void Write() const {
        constexpr std::size_t kMostNames = 5;
        for (const auto& [fault, owners] : owners_) {
            std::string names;
            for (const std::string& owner : owners | std::views::take(kMostNames))
                names += (names.empty() ? "" : ", ") + owner;
            if (owners.size() > kMostNames)
                names += " and " + std::to_string(owners.size() - kMostNames) + " more";
            Log_Write("%s: %s", names.c_str(), fault.c_str());
        }
    }

private:
    std::map<std::string, std::set<std::string>> owners_;
};

// ---- What shows when all is linked

/// The rows of the class count, too.
void RemarkOnValues(const Model::Catalogue& catalogue, const Model::Message& message, Remarks& remarks) {
    std::vector<const Model::Set*> sets;
    for (const auto* rows : {&catalogue.classes.Find(message.className)->rows, &message.rows}) {
        for (const Model::Row& row : *rows) sets.push_back(row.set.get());
    }
    for (const Model::Default& value : message.defaults) {
        const auto row = static_cast<std::size_t>(value.setNumber) - 1;
        const Model::Set* const set = row < sets.size() ? sets[row] : nullptr;
        if (set && value.fieldNumber > 0 && value.fieldNumber <= set->positionCount) continue;
        remarks.Add("Message " + NameOf(message.id, message.className),
                    "a default value does not count, since its row has no such field");
    }
}

void RemarkOnForm(const Model::Catalogue& catalogue, const Model::Set& set, Remarks& remarks) {
    const Model::Class* const setClass = catalogue.classes.Find(set.className);
    if (!setClass) return;
    if (Model::IsBinary(*setClass)) {
        for (const Model::Alternative& one : set.alternatives) {
            if (one.field && !catalogue.encodings.Find(one.fieldId, one.className))
                remarks.Add("Field " + NameOf(one.fieldId, one.className),
                            "BINENC.FIL lacks it, and binary messages with it cannot be read");
        }
    } else if (Model::LetterOfType(set) == 'C') {
        const std::string owner = "Set " + NameOf(set.id, set.className);
        const std::string_view header = set.columnHeader;
        const std::vector<std::string_view> heads = SplitColumnHeads(header, setClass->fieldMarker);
        if (!header.starts_with(setClass->fieldMarker) || !std::cmp_equal(heads.size(), set.positionCount))
            return remarks.Add(
                owner, "a table needs a header with a head for each column, behind a field marker each");
        for (const Model::Alternative& one : set.alternatives) {
            const auto head = static_cast<std::size_t>(one.position) - 1;
            const bool hasWidth = one.position < set.positionCount || one.justification == 'R';
            if (!hasWidth || head >= heads.size() || !one.field || IsFreeTextField(one.field->kind)) continue;
            if (std::cmp_greater(one.field->maximumLength, CountCharacters(heads[head])))
                remarks.Add(owner, "a column is as wide as its head, and has no room for longer values");
        }
    }
}

// ---- What shows in the mission file

/// Goes through a mission file for what the log tells of its definitions.
class DefinitionReview {
public:
    explicit DefinitionReview(const Mission::File& file) : file_(file) {
        for (const Mission::Class& one : file.classes) classes_.emplace(one.name, &one);
    }

    void Look() {
        LookForTwins();
        for (const Mission::Class& one : file_.classes) LookAt(one);
        for (const Mission::Field& one : file_.fields) LookAt(one);
        for (const Mission::FieldEncoding& one : file_.encodings) LookAt(one);
        for (const Mission::Set& one : file_.sets) LookAt(one);
        for (const Mission::Message& one : file_.messages) LookAt(one);
        remarks_.Write();
    }

private:
    /// Names that differ only in what is cut off are taken for each other.
    template <class Kept> void LookAtName(const std::string& owner, const char* what, std::string_view name) {
        if (Kept(name) != name)
            remarks_.Add(owner, std::string(what) + " is too long, and what is cut off does not count");
    }

    /// Who copies a definition may forget to give it a name of its own.
    void LookForTwins() {
        std::set<std::string> known;
        const auto lookAt = [&](const std::string& name, const std::string& more = {}) {
            if (!known.insert(name + more).second)
                remarks_.Add(name, "there is another one, and only the first one counts");
        };
        for (const Mission::Class& one : file_.classes) lookAt("Class " + one.name);
        for (const Mission::Code& one : file_.codes) lookAt("Legal value " + std::to_string(one.key));
        for (const Mission::Field& one : file_.fields) lookAt("Field " + NameOf(one.id, one.className));
        for (const Mission::FieldEncoding& one : file_.encodings)
            lookAt("Binary field " + NameOf(one.fieldId, one.className));
        for (const Mission::Set& one : file_.sets) lookAt("Set " + NameOf(one.id, one.className));
        for (const Mission::Message& one : file_.messages) {  // it may have several forms, one after another
            lookAt("Message " + NameOf(one.id, one.className),
                   ' ' + std::to_string(one.startDate) + ' ' + std::to_string(one.expiryDate));
        }
    }

    void LookAt(const Mission::Class& one) {
        const std::string owner = "Class " + one.name;
        LookAtName<decltype(Model::Class::name)>(owner, "its name", one.name);
        for (const auto& [id, className] : {std::tie(one.setInformation, one.setInformationClass),
                                            std::tie(one.groupInformation, one.groupInformationClass),
                                            std::tie(one.messageInformation, one.messageInformationClass),
                                            std::tie(one.dummy, one.dummyClass)}) {
            if (!StripTrailingBlanks(id).empty() && StripTrailingBlanks(className).empty())
                remarks_.Add(owner, id + " does not count, since its class is missing");
        }
        const bool hasConditions = one.type == "ADFORM";
        if (!hasConditions && !one.acnConditions.empty())
            remarks_.Add(owner, "its conditions do not count, since its type is not ADFORM");
        if (hasConditions && !one.rules.empty())
            remarks_.Add(owner, "its rules do not count, since its type is ADFORM");
        LookAtRows(owner, one.rows);
        for (const Mission::Row& row : one.rows) {
            if (row.repetition == 'R') remarks_.Add(owner, "in the rows of a class only * repeats, not R");
            if (row.id == "(START)" && (row.repetition == 0 || row.repetition == '-'))
                remarks_.Add(owner, "a segment of a class repeats unless it has an N");
        }
    }

    void LookAtRows(const std::string& owner, const std::vector<Mission::Row>& rows) {
        for (const Mission::Row& row : rows) {
            if (row.id == "(END)") continue;
            if (!Contains("MOC", row.occurrence))
                remarks_.Add(owner, "a row that is neither M, O nor C is optional");
            if (row.repetition == 0 || Contains("*RI+N-", row.repetition)) continue;
            remarks_.Add(owner, row.id == "(START)" ? "a segment with an unknown mark repeats"
                                                    : "a set with an unknown mark does not repeat");
        }
    }

    void LookAt(const Mission::Message& one) {
        const std::string owner = "Message " + NameOf(one.id, one.className);
        LookAtRows(owner, one.rows);
        const Mission::Class* const messageClass = ClassOf(one);
        const bool isBehindOthers = messageClass && !messageClass->rows.empty();
        if (isBehindOthers && !one.defaults.empty() && !one.rows.empty() && one.rows.front().position == 1)
            remarks_.Add(owner,
                         "its rows are counted from 1, but default values count those of its class, too");
        const auto isFirst = [&](const Mission::Row& row) {
            return row.id == one.rows.front().id && row.occurrence == 'M' && !Contains("*R", row.repetition);
        };
        if (isBehindOthers && !one.rows.empty() && std::ranges::any_of(messageClass->rows, isFirst))
            remarks_.Add(owner, "its first set stands in the rows of its class, too, and is needed twice");
    }

    void LookAt(const Mission::Field& one) {
        const std::string owner = "Field " + NameOf(one.id, one.className);
        LookAtName<decltype(Model::Field::id)>(owner, "its id", one.id);
        if (!Contains("ECTFfB", one.kind))
            remarks_.Add(owner, "its type is unknown, and only the length of its values is checked");
    }

    void LookAt(const Mission::FieldEncoding& one) {
        const std::string owner = "Binary field " + NameOf(one.fieldId, one.className);
        const bool isText = Contains("FL", one.type);
        const auto bits = static_cast<std::int32_t>(one.bitSize);
        if (!Contains("BCFLU", one.type))
            remarks_.Add(owner, "its type is unknown, and messages with it cannot be read");
        else if (one.type != 'C' && bits < (isText ? 7 : 1))
            remarks_.Add(owner, "its bits are too few for a value");
        else if (one.type == 'U' && bits > 32)
            remarks_.Add(owner, "a number has at most 32 bits");
    }

    void LookAt(const Mission::Set& one) {
        const std::string owner = "Set " + NameOf(one.id, one.className);
        LookAtName<decltype(Model::Set::id)>(owner, "its identifier", one.id);
        const Mission::Class* const setClass = ClassOf(one);
        std::int32_t last = -1, count = 0;
        for (const Mission::Alternative& field : one.alternatives) {
            if (field.position != last) ++count;
            if (field.position != count)
                remarks_.Add(owner, "its fields cannot be read, since their positions are not 1, 2, 3 ...");
            last = field.position;
            if (!Contains("RMOCSrmocs", field.occurrence))
                remarks_.Add(owner, "a field that is neither M nor O is what the one before it is");
            if (!Contains("*R", field.repeated) && field.repeated != 0)
                remarks_.Add(owner, "a field repeats with any mark but a blank or -");
            LookAtName<Model::ShortText<8>>(owner, "a descriptor", field.descriptor);
            if (setClass && setClass->descriptorMarker &&
                field.descriptor.ends_with(setClass->descriptorMarker))
                remarks_.Add(owner, "a descriptor ends with the marker, which messages then need twice");
        }
    }

    template <class Record> const Mission::Class* ClassOf(const Record& one) const {
        const auto found = classes_.find(one.className);
        return found == classes_.end() ? nullptr : found->second;
    }

    const Mission::File& file_;
    std::map<std::string_view, const Mission::Class*> classes_;
    Remarks remarks_;
};

}  // namespace

void ReportMisreadings(const Mission::File& file) {
    DefinitionReview(file).Look();
}

void ReportMissingDefinitions(const Model::Catalogue& catalogue) {
    std::set<std::string> reports;  // a message may name a set many times
    const auto add = [&](const std::string& owner, std::string_view id, std::string_view className,
                         const std::string& file, const auto& table) {
        // Another case or class is a usual slip.
        const auto similar = std::ranges::find_if(
            table.all, [&](const auto& one) { return Ascii::EqualIgnoringCase(one->id.View(), id); });
        const std::string report = owner + " names " + NameOf(id, className);
        reports.insert(similar == table.all.end() ? report + ", which " + file + " does not have"
                                                  : report + ", but " + file + " has " +
                                                        NameOf((*similar)->id, (*similar)->className));
    };
    const auto addRows = [&](const std::string& owner, const Store::List<Model::Row>& rows) {
        for (const Model::Row& row : rows) {
            const bool isBound = row.id == "(START)" || row.id == "(END)";
            if (!row.set && !isBound) add(owner, row.id, row.className, "SETDEF.FIL", catalogue.sets);
        }
    };
    for (const auto& one : catalogue.classes.all) {
        const std::string owner = "Class " + std::string(one->name);
        addRows(owner, one->rows);
        for (const Model::SetName* set :
             {&one->setInformation, &one->groupInformation, &one->messageInformation, &one->dummy}) {
            if (!set->id.empty() && !catalogue.sets.Find(set->id, set->className))
                add(owner, set->id, set->className, "SETDEF.FIL", catalogue.sets);
        }
    }
    for (const auto& one : catalogue.messages.all)
        addRows("Message " + NameOf(one->id, one->className), one->rows);
    for (const auto& set : catalogue.sets.all) {
        for (const Model::Alternative& one : set->alternatives) {
            if (one.field) continue;
            add("Set " + NameOf(set->id, set->className), one.fieldId, one.className, "FLDDEF.FIL",
                catalogue.fields);
        }
    }
    for (const auto& one : catalogue.fields.all) {
        if (!one->IsComposite() || !one->format) continue;
        for (const Model::Component& part : one->format->components) {
            if (part.field) continue;
            add("Field " + NameOf(one->id, one->className), part.fieldId, part.className, "FLDDEF.FIL",
                catalogue.fields);
        }
    }
    for (const std::string& report : reports) Log_Write("%s", report.c_str());

    Remarks remarks;
    for (const auto& one : catalogue.messages.all) RemarkOnValues(catalogue, *one, remarks);
    for (const auto& one : catalogue.sets.all) RemarkOnForm(catalogue, *one, remarks);
    for (const auto& one : catalogue.fields.all) {
        if (one->IsComposite() && one->format && one->format->components.empty())
            remarks.Add("Field " + NameOf(one->id, one->className),
                        "FFIRNDEF.FIL lacks the parts of its format");
        const auto isWrong = [](std::string_view range) {
            return ParseRange(range).kind == RangeSpecification::Kind::Wrong;
        };
        if (Contains("RB", one->legalValuesType) && std::ranges::any_of(one->ranges, isWrong))
            remarks.Add("Field " + NameOf(one->id, one->className),
                        "a range of legal values cannot be read, and may allow any value");
    }
    remarks.Write();
}

}  // namespace Legacy
