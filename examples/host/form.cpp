// The heart of a form editor: form <message> < <sets>
//
// The message begins as its template: the user's own, where the last run has left its draft, or else that of
// the catalogue. It grows set by set, in any order. After each the program shows what is wrong, and at the
// end what else could be inserted.

#include <iostream>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include <dunex/engine.h>

using namespace Dunex::Engine;

namespace {

class Form {
public:
    explicit Form(const MsgId& id) : message_(id), definition_(GetMsgDef(id)) {
        for (const MESSAGE_AUTOMAT_T* set = definition_->sets; set; set = set->next) sets_.push_back(set);
        MessageIdList wanted;
        wanted.id = id;
        const TemplateListHandle templates = GetMtfTemplateList('M', &wanted, 0);
        if (!templates) return;
        tree_ = TreeHandle(GetMtfTemplate(templates->id)->GetTree());
        if (templates->custom) draft_ = templates->id, draftName_ = templates->name;
    }

    /// Puts the set where it does the least harm.
    void Insert(std::string text) {
        std::vector<Place> places = FindRoom();
        // Sets that may repeat are not always listed, and those for remarks never.
        if (cursor_) {
            for (const int set : {lastSet_, 0}) places.push_back({set, &cursor_->next, cursor_->parent});
        }
        const Place* best = nullptr;
        int least = 0;
        for (const Place& place : places) {
            MtfNode* const node = Link(text, place);
            if (!node) continue;
            const ErrorListHandle errors = Check();
            int harm = 0;  // broken rules do not count: they only show when all else is right
            for (const auto* error = errors.get(); error; error = error->next) {
                const bool isOutOfPlace = error->code == 34;  // it stays so, while what is missing may follow
                const bool mayFollow = error->missing_set > place.set;
                harm += isOutOfPlace ? 10'000 : mayFollow ? 1 : error->code != 35 ? 100 : 0;
            }
            if (!best || harm <= least) best = &place, least = harm;
            *place.link = std::exchange(node->next, nullptr);
            MtfNode::DeleteMtfNode(node);
        }
        std::cout << text << (best ? "" : "    There is no room for it.\n");
        if (best) cursor_ = Link(text, *best);
        while (best && cursor_->GetKind() == MtfNodeKind::Segment) cursor_ = cursor_->firstChild;
        const bool isRemark = !cursor_ || cursor_->GetProd() > static_cast<int>(sets_.size());
        if (!isRemark) lastSet_ = cursor_->GetProd();

        const ErrorListHandle errors = Check();
        for (MSG_ERRORCODE_LIST_T* error = errors.get(); error; error = error->next) {
            std::cout << "    "
                      << GenerateErrorDesc({message_.zoroId}, error, definition_.get(), false, false, true,
                                           false, nullptr)
                      << '\n';
        }
    }

    void Show() {
        std::set<std::string> names;
        for (const Place& place : FindRoom()) names.insert(sets_[place.set - 1]->set_name);
        for (const std::string& name : names) std::cout << "Room for: " << name << '\n';

        const TextHandle text = FormatMsg(&message_, tree_.get(), 0, true, 't', nullptr).get<0>();
        if (text) std::cout << '\n' << std::string(text->buffer, text->length) << '\n';
    }

    void Save() {
        if (draft_.number == 0) draft_ = {message_, CreateBookEntry(message_, draftName_.c_str(), "")};
        MtfTemplate content;
        content.SetMessage(message_);
        content.SetTree(tree_.get());
        SaveMtfTemplate(draft_, &content, draftName_.c_str());
    }

private:
    struct Place {
        int set;         ///< its number in the definition, 0 for any
        MtfNode** link;  ///< the pointer that will lead to it
        MtfNode* parent;
    };

    ErrorListHandle Check() const {
        const int options =
            kCheckStructure | kCheckValues | kCheckRules | kCheckRequiredFields | kReportAllErrors;
        return ValidateMsg(&message_, options, 0, 0, 0, tree_.get(), false, nullptr);
    }

    std::vector<Place> FindRoom() {
        std::vector<Place> places;
        AddRoom(MsgGhost(message_, tree_.get()).get(), tree_.slot(), nullptr, places);
        return places;
    }

    void AddRoom(const GHOST_ITEM_T* room, MtfNode*& firstOfLevel, MtfNode* parent,
                 std::vector<Place>& places) {
        for (; room; room = room->next) {
            MtfNode** link = &firstOfLevel;
            MtfNode* before = nullptr;
            for (int i = 0; i < room->position; ++i) link = &(before = *link)->next;
            for (int set = room->first; set <= room->last; ++set) {
                const bool isSet = sets_[set - 1]->set_id[0] != '(';  // else where a segment starts or ends
                if (isSet) places.push_back({set, link, parent});
            }
            if (room->children) AddRoom(room->children, before->firstChild, before, places);
        }
    }

    /// Reads the set as the definition has it there, and links it in.
    MtfNode* Link(std::string& text, const Place& place) {
        const RAW_T set{static_cast<std::uint32_t>(text.size()), text.data()};
        TreeHandle read = ParseMsg(&message_, 0, place.set, place.set, set, false, nullptr).get<1>();
        if (!read) return nullptr;
        MtfNode** from = &read.slot();
        for (const MtfNode* outer = place.parent; outer; outer = outer->parent) {
            const bool isThere = (*from)->GetKind() == MtfNodeKind::Segment;  // the set comes in its segments
            if (isThere) from = &(*from)->firstChild;
        }
        MtfNode* const node = std::exchange(*from, nullptr);
        node->parent = place.parent;
        node->next = std::exchange(*place.link, node);
        return node;
    }

    const MsgId message_;
    const MessageDefinitionHandle definition_;
    std::vector<const MESSAGE_AUTOMAT_T*> sets_;
    TreeHandle tree_;
    MtfNode* cursor_ = nullptr;  ///< the set that was inserted last
    int lastSet_ = 0;            ///< the number of the last one that is no remark
    TemplateId draft_;
    std::string draftName_ = "Draft";
};

}  // namespace

int main(int argc, char** argv) try {
    UpdateSchemasIfNeeded(nullptr);
    const CatalogueListHandle catalogues = GetAllZoroList();
    for (const auto& catalogue : *catalogues) {
        for (const auto& message : catalogue->messages) {
            if (argc != 2 || message->mtfId != argv[1]) continue;
            Form form({catalogue->zoroId, message->className, message->mtfId});
            std::string set;
            for (std::string line; std::getline(std::cin, line);) {
                set += line + '\n';
                const bool isWhole = line.size() >= 2 && line.substr(line.size() - 2) == "//";
                if (isWhole) form.Insert(std::exchange(set, ""));
            }
            form.Show();
            form.Save();
            return 0;
        }
    }
    std::cerr << "usage: form <message of an imported catalogue>\n";
    return 2;
} catch (const Exception& failure) {
    std::cerr << failure.function << " throws code " << failure.code << '\n';
    return 1;
} catch (const std::exception& failure) {  // without a code, for example for unreadable settings
    std::cerr << failure.what() << '\n';
    return 1;
}
