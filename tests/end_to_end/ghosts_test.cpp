#include "end_to_end/host_folder.h"

#include <map>
#include <random>
#include <utility>
#include <vector>

#include "end_to_end/message_trips.h"
#include "runtime/files.h"

// An editor that inserts nothing but what MsgGhost offers never puts a set at a wrong place.

namespace {

using namespace Dunex::Engine;

constexpr int kOutOfPlace = 34;

/// Segments and sets to insert, by their numbers in the definition: those of a message that has them.
class Parts {
public:
    explicit Parts(const TreeHandle& message) { Add(message.get(), 0); }

    /// Whether it stands directly in that segment; 0 for the message itself.
    bool Has(int number, int segment) const {
        const auto known = parts_.find(number);
        return known != parts_.end() && known->second.segment == segment;
    }

    MtfNode* Copy(int number) const {
        const MtfNode* const part = parts_.at(number).node;
        MtfNode* copy = nullptr;
        Mtf_CopyParseTree(part, &copy);
        MtfNode::DeleteMtfNode(std::exchange(copy->next, nullptr));  // its siblings were copied, too
        return copy;
    }

private:
    struct Part {
        const MtfNode* node;
        int segment;
    };

    void Add(const MtfNode* node, int segment) {
        for (; node; node = node->next) {
            parts_.try_emplace(node->GetProd(), Part{node, segment});
            if (node->GetKind() == MtfNodeKind::Segment) Add(node->GetFirstChild(), node->GetProd());
        }
    }

    std::map<int, Part> parts_;
};

struct Offer {
    MtfNode** place;
    MtfNode* parent;
    int number;
};

void Collect(const GHOST_ITEM_T* ghost, MtfNode** level, MtfNode* parent, const Parts& parts,
             std::vector<Offer>& offers) {
    for (; ghost; ghost = ghost->next) {
        MtfNode** place = level;
        MtfNode* before = nullptr;
        for (int i = 0; i < ghost->position; ++i) {
            before = *place;
            place = &before->next;
        }
        for (int number = ghost->first; number <= ghost->last; ++number) {
            if (parts.Has(number, parent ? parent->GetProd() : 0)) offers.push_back({place, parent, number});
        }
        if (ghost->children) Collect(ghost->children, &before->firstChild, before, parts, offers);
    }
}

bool HasSetOutOfPlace(const MsgId& id, const TreeHandle& tree) {
    const ErrorListHandle errors =
        ValidateMsg(&id, kCheckStructure | kReportAllErrors, 0, 0, 0, tree.get(), false, nullptr);
    for (const auto* error = errors.get(); error; error = error->next)
        if (error->code == kOutOfPlace) return true;
    return false;
}

/// Begins with an empty message, and inserts something that is offered again and again.
void Edit(const MsgId& id, const Parts& parts, std::mt19937& random) {
    TreeHandle tree;
    for (int i = 0; i < 20; ++i) {
        std::vector<Offer> offers;
        Collect(MsgGhost(id, tree.get()).get(), &tree.slot(), nullptr, parts, offers);
        if (offers.empty()) return;
        const Offer& offer = offers[random() % offers.size()];
        MtfNode* const part = parts.Copy(offer.number);
        part->parent = offer.parent;
        part->next = std::exchange(*offer.place, part);
        ASSERT_FALSE(HasSetOutOfPlace(id, tree)) << offer.number << " in\n"
                                                 << MessageTrips(id).Write(tree, 't');
    }
}

class Ghosts : public HostFolder {};

TEST_F(Ghosts, StandWhereSetsMayBeInserted) {
    const std::string examples = DUNEX_SOURCE_DIR "/examples/";
    ImportMissionFile(nullptr, (examples + "standard/schema").c_str(), true);
    ImportMissionFile(nullptr, (examples + "catalogue/mission").c_str(), true);
    std::mt19937 random(1);
    for (const char* const file : {"catalogue/messages/arrival.txt", "catalogue/messages/weather.txt",
                                   "catalogue/messages/pilot-form.txt", "standard/messages/hut-report.txt",
                                   "standard/messages/supply-order.txt"}) {
        SCOPED_TRACE(file);
        const std::string text = ReadFileContents(examples + file);
        SchemaReference standard;
        const MsgId id = IdentifyMsg(AsRaw(text), &standard)->id;
        const TreeHandle message = MessageTrips(id).Read(text).tree;
        const Parts parts(message);
        for (int i = 0; i < 10 && !HasFailure(); ++i) Edit(id, parts, random);
    }
}

}  // namespace
