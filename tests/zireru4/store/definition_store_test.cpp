#include <gmock/gmock.h>

#include "process.h"
#include "zireru4/store/baseline_fixture.h"
#include "zireru4/store/definition/message_automata.h"
#include "zireru4/store/definition/standard.h"

using namespace Zireru4;
using namespace Zireru4::Definition;

namespace {

/// A standard with the message TRIP: so many sets STOP, each with a field of letters.
void BuildStandard(const boost::filesystem::path& file, int sets) {
    const auto store = MappedStore::Create<Standard>(file, 100'000);
    auto& standard = store->MakeRoot<Standard>();
    standard.title = "road-1 B";

    auto* letters = store->Make<ElementalFieldFormat>();
    letters->format.name = "Place";
    letters->kind = FieldKind::Instructive;
    letters->minimumLength = 1;
    letters->maximumLength = 8;
    letters->instructiveEntry = store->Make<Entry::Instructive>();
    letters->instructiveEntry->patterns.emplace_back(HeapOf(standard.setFormats), "[A-Z]+");
    standard.AddElementalFieldFormat(letters);

    auto* field = store->Make<FieldFormatPosition>();
    field->assignedFieldFormats.push_back(store->Make<AssignedFieldFormat>(&letters->format));
    auto* stop = store->Make<SetFormat>();
    stop->identifier = "STOP";
    stop->fieldPositions.push_back(field);
    stop->NumberPositions();
    standard.AddSetFormat(stop);

    auto* message = store->Make<MessageFormat>(&standard);
    message->name = "TRIP";
    message->mainStructure = store->Make<SegmentStructure>();
    message->specialStructure = store->Make<SegmentStructure>();
    for (int number = 1; number <= sets; ++number) {
        auto* alternative = store->Make<Alternative>();
        auto* position = store->Make<SetFormatPosition>();
        position->setFormat = stop;
        position->setSequenceNumber = number;
        alternative->components.push_back(position);
        message->mainStructure->alternatives.push_back(alternative);
    }
    message->AddSetFormat(stop);
    message->BuildIndexes();
    standard.messageFormats.push_back(message);
    store->ShrinkToFit();
}

class DefinitionStoreTest : public BaselineTest {
protected:
    const boost::filesystem::path file_ = folder_.GetPath() / "standard.bin2";
};

TEST_F(DefinitionStoreTest, ADefinitionThatOneProcessBuildsAnswersInAnother) {
    ASSERT_TRUE(Process([&] { BuildStandard(file_, 3); }).Succeeds());

    const auto store = OpenStore<Standard>(file_);
    ASSERT_TRUE(store);
    const MessageFormat* message = store->FindRoot<Standard>()->FindMessageFormat("TRIP", Report::No);
    ASSERT_TRUE(message);
    ASSERT_TRUE(message->FindSetFormatPosition(3));
    EXPECT_EQ(message->FindSetFormatPosition(3)->automatNumber,
              message->FindSetFormatPosition(2)->automatNumber + 1);
    const FieldFormat* place = message->FindSetFormatById("STOP")->ElementFromAutomatNumber(1);
    EXPECT_EQ(place->Validate("BERGEN"), ErrorCode::None);
    EXPECT_EQ(place->Validate("BERGEN-2"), ErrorCode::NoMatch);
    EXPECT_GT(message->GetAutomaton().GetStates().size(), 3u);
}

TEST_F(DefinitionStoreTest, AReplacedDefinitionIsNoticedAndGetsNewAutomata) {
    const auto countStates = [](MappedStore& store) {
        return store.FindRoot<Standard>()
            ->FindMessageFormat("TRIP", Report::No)
            ->GetAutomaton()
            .GetStates()
            .size();
    };
    BuildStandard(file_, 2);
    auto store = OpenStore<Standard>(file_);
    const std::size_t states = countStates(*store);
    EXPECT_FALSE(store->IsReplaced());

    BuildStandard(folder_.GetPath() / "standard.unc2", 5);
    ReplaceWithCopy(folder_.GetPath() / "standard.unc2", file_);
    EXPECT_TRUE(store->IsReplaced());
    EXPECT_EQ(countStates(*store), states);
    store.reset();
    store = OpenStore<Standard>(file_);
    EXPECT_GT(countStates(*store), states);
}

TEST_F(DefinitionStoreTest, OnlyStoresOfThisEngineAreOpened) {
    EXPECT_FALSE(OpenStore<Standard>(file_));
    EXPECT_FALSE(exists(file_));
    WriteWholeFile(file_, "text");
    EXPECT_FALSE(OpenStore<Standard>(file_));
    BuildStandard(file_, 1);
    const auto store = OpenStore<Standard>(file_)->Copy(folder_.GetPath() / "older");
    store->SetDataVersion("ZOLT Dunex Version 5.6");
    store->Publish(file_);
    EXPECT_FALSE(OpenStore<Standard>(file_));
}

}  // namespace
