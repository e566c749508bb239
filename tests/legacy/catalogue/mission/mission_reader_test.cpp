#include "legacy/catalogue/mission/mission_reader.h"

#include <boost/filesystem/operations.hpp>
#include <gmock/gmock.h>

#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/mission/record_reader.h"
#include "runtime/files.h"
#include "runtime/temporary_directory.h"
#include "support/mission_writer.h"

namespace Legacy::Mission {
namespace {

using testing::HasSubstr;
using namespace std::string_literals;

/// What the folder would be written as today: two mission files are equal when these texts are.
std::string Written(const File& file) {
    const TemporaryDirectory folder;
    WriteMissionFile(file, folder.GetPath());
    std::string all;
    for (const char* name : {"ZOLTDEF.ID", "MSGDEF.FIL", "CLSDEF.FIL", "FLDDEF.FIL", "SETDEF.FIL",
                             "FFIRNDEF.FIL", "DICODEDEF.FIL", "BINENC.FIL"}) {
        all += ReadFileContents(folder.GetPath() / name);
    }
    return all;
}

std::string FailureOf(const boost::filesystem::path& folder) {
    try {
        ReadMissionFile(folder);
        return "none";
    } catch (const MissionFileError& error) {
        return error.what();
    }
}

TEST(MissionReader, ReadsWhatItIsGivenInBothFormsAndAllVersions) {
    const File sample = SampleCatalogue();
    for (int version = 1; version <= kNewestVersion; ++version) {
        SCOPED_TRACE(version);
        const TemporaryDirectory text, binary;
        WriteMissionFile(sample, text.GetPath(), Form::Text, version);
        WriteMissionFile(sample, binary.GetPath(), Form::Binary, version);
        const std::string fromText = Written(ReadMissionFile(text.GetPath()));
        EXPECT_EQ(fromText, Written(ReadMissionFile(binary.GetPath())));
        if (version == kNewestVersion) {
            EXPECT_EQ(fromText, Written(sample));
        }
    }
}

TEST(MissionReader, ReadsFilesThatAnEditorHasSaved) {
    const File sample = SampleCatalogue();
    const TemporaryDirectory folder, binary;
    WriteMissionFile(sample, binary.GetPath(), Form::Binary);
    for (const std::string front : {"\xEF\xBB\xBF", " ", "\r\n", "\xEF\xBB\xBF\n\t"}) {
        WriteMissionFile(sample, folder.GetPath());
        for (const char* name : {"MSGDEF.FIL", "CLSDEF.FIL", "FLDDEF.FIL", "SETDEF.FIL", "BINENC.FIL"})
            WriteWholeFile(folder.GetPath() / name, front + ReadFileContents(folder.GetPath() / name));
        WriteWholeFile(folder.GetPath() / "ZOLTDEF.ID",
                       "\xEF\xBB\xBF" + ReadFileContents(folder.GetPath() / "ZOLTDEF.ID"));
        // Each file has its own form.
        WriteWholeFile(folder.GetPath() / "FFIRNDEF.FIL",
                       ReadFileContents(binary.GetPath() / "FFIRNDEF.FIL"));
        EXPECT_EQ(Written(ReadMissionFile(folder.GetPath())), Written(sample)) << front;
    }
}

TEST(MissionReader, TheCommittedMissionFolderIsTheSample) {
    EXPECT_EQ(Written(ReadMissionFile(DUNEX_SOURCE_DIR "/examples/catalogue/mission")),
              Written(SampleCatalogue()))
        << "write it anew: build/debug/write_sample_catalogue examples/catalogue/mission";
}

/// Fills the members of records up as a database with columns of a fixed width does.
class Columns {
public:
    template <class Record> static void FillUp(std::vector<Record>& records) {
        for (Record& record : records)
            std::apply([&](const auto&... member) { (Fill(record, member), ...); }, layout<Record>);
    }

private:
    template <class Record, class T> static void Fill(Record& record, T Record::*member) {
        T& value = record.*member;
        if constexpr (std::is_same_v<T, std::string>) {
            value.resize(std::max<std::size_t>(value.size(), 50), ' ');
        } else if constexpr (std::is_same_v<T, char>) {
            if (value == 0) value = ' ';
        } else if constexpr (requires { value.push_back({}); }) {
            FillUp(value);
        }
    }
    template <class Record, class Member> static void Fill(Record& record, const Since<Member>& since) {
        Fill(record, since.member);
    }
    template <class Record, class Member> static void Fill(Record& record, const WithBlanks<Member>& member) {
        Fill(record, member.member);
    }
    template <class Record> static void Fill(Record& record, const FixedText<Record>& text) {
        (record.*text.member).resize(text.width, ' ');
    }
    template <class Record, class T> static void Fill(Record&, Unused<T>) {}
    template <class Record> static void Fill(Record&, UnusedCode) {}
};

TEST(MissionReader, TakesBlanksThatFillColumnsUpForNothing) {
    File sample = SampleCatalogue();
    // There nobody can tell blanks that count from others.
    for (Set& set : sample.sets) CutBlanks(set.columnHeader);
    for (Class& one : sample.classes) CutBlanks(one.freeTextContinuation);
    File filledUp = sample;
    const auto fillUp = [](auto&... records) { (Columns::FillUp(records), ...); };
    fillUp(filledUp.codes, filledUp.formats, filledUp.fields, filledUp.encodings, filledUp.sets,
           filledUp.messages, filledUp.classes);
    for (std::string* line : {&filledUp.version, &filledUp.name, &filledUp.id, &filledUp.description})
        line->resize(80, ' ');
    for (const Form form : {Form::Text, Form::Binary}) {
        const TemporaryDirectory folder;
        WriteMissionFile(filledUp, folder.GetPath(), form);
        EXPECT_EQ(Written(ReadMissionFile(folder.GetPath())), Written(sample));
    }
}

TEST(MissionReader, MakesALastColumnWhoseHeadIsFilledUpAsWideAsItsLongestValue) {
    const auto table = [](const char* id, const char* header, char side, const char* descriptor = "") {
        return Set{
            .id = id,
            .type = 2,
            .columnHeader = header,
            .alternatives = {
                {.fieldId = "0001/001", .justification = 'L', .position = 1},
                {.fieldId = "0002/001", .justification = side, .position = 2, .descriptor = descriptor}}};
    };
    File written{.id = "2024061501",
                 .fields = {{.id = "0001/001", .maximumLength = 30}, {.id = "0002/001", .maximumLength = 4}},
                 .sets = {table("A", "/FOOD/KG", 'R'),
                          table("B", "/FOOD/KILOGRAMS", 'R'),
                          table("C", "/FOOD/KG", 'L'),
                          table("D", "/FOOD/KG", 'R', "KG"),
                          {.id = "E"}}};
    for (Set& set : written.sets) set.columnHeader.resize(40, ' ');
    const TemporaryDirectory folder;
    WriteMissionFile(written, folder.GetPath());
    std::vector<std::string> headers;
    for (const Set& set : ReadMissionFile(folder.GetPath()).sets) headers.push_back(set.columnHeader);
    EXPECT_THAT(headers,
                testing::ElementsAre("/FOOD/KG  ", "/FOOD/KILOGRAMS", "/FOOD/KG", "/FOOD/KG     ", ""));
}

TEST(MissionReader, KnowsWhereABlankOrAHyphenIsAnAnswer) {
    const File written{.id = "2024061501",
                       .codes = {{.code = " "}, {.code = "A "}, {.key = 1, .code = "B "}},
                       .fields = {{.minimumLength = 2, .maximumLength = 2, .codes = {{1}}}},
                       .sets = {{.id = "LIST", .columnHeader = "/NAME /AGE  "},
                                {.id = "PAIR",
                                 .className = "WORDS",
                                 .alternatives = {{.repeated = '-', .descriptor = "M"}, {.repeated = '*'}}}},
                       .messages = {{.id = "M", .rows = {{.repetition = '-', .sequence = '-'}}}},
                       .classes = {{.name = "WORDS",
                                    .noDataMarker = '-',
                                    .descriptorMarker = ' ',
                                    .maximumLineLength = 0,
                                    .setContinuation = "+ ",
                                    .freeTextContinuation = "+   ",
                                    .maximumLines = -1,
                                    .wildCard = '-'},
                                   {.name = "NONE", .descriptorMarker = ' ', .maximumLineLength = 69},
                                   {.name = "TEXT", .fieldMarker = ' ', .noDataMarker = ' '},
                                   {.name = "BITS", .fieldMarker = ' ', .noDataMarker = ' ', .type = "VMF"}}};
    const TemporaryDirectory folder;
    WriteMissionFile(written, folder.GetPath());
    const File file = ReadMissionFile(folder.GetPath());
    EXPECT_EQ(file.codes.at(0).code + file.codes.at(1).code + file.codes.at(2).code, " AB ");
    EXPECT_EQ(file.sets.at(0).columnHeader, "/NAME /AGE  ");
    EXPECT_EQ(file.sets.at(1).alternatives.at(0).repeated, 0);
    EXPECT_EQ(file.sets[1].alternatives.at(1).repeated, '*');
    EXPECT_EQ(file.messages.at(0).rows.at(0).sequence, 0);
    EXPECT_EQ(file.messages[0].rows[0].repetition, '-');
    const Class& words = file.classes.at(0);
    EXPECT_EQ(std::string({words.noDataMarker, words.descriptorMarker, words.wildCard}), "- -");
    EXPECT_EQ(words.setContinuation, "+ ");
    EXPECT_EQ(words.freeTextContinuation, "+");
    EXPECT_GE(words.maximumLineLength, 1'000'000) << "there is no limit";
    EXPECT_EQ(words.maximumLines, 0);
    EXPECT_EQ(file.classes.at(1).descriptorMarker, 0);
    EXPECT_EQ(file.classes[1].maximumLineLength, 69);
    for (const auto& [index, marker] : {std::pair(2, ' '), {3, '\0'}}) {
        EXPECT_EQ(file.classes.at(static_cast<std::size_t>(index)).fieldMarker, marker);
        EXPECT_EQ(file.classes[static_cast<std::size_t>(index)].noDataMarker, marker);
    }
}

TEST(MissionReader, GivesFieldsAFormatOfTheirOwnClassWhenTheyNameNone) {
    for (const auto& [named, ofFormat, expected] :
         {std::tuple("", "SHIPS", "SHIPS"), {"PORTS", "SHIPS", "PORTS"}, {"", "", ""}}) {
        const TemporaryDirectory folder;
        WriteMissionFile({.formats = {{.number = "0901", .className = ofFormat}},
                          .fields = {{.id = "0901/001", .className = "SHIPS", .formatClassName = named}}},
                         folder.GetPath());
        EXPECT_EQ(ReadMissionFile(folder.GetPath()).fields.at(0).formatClassName, expected);
    }
}

/// A folder with the identity of a version and record files that are empty but for those that a test fills.
class HandWritten : public testing::Test {
protected:
    void Write(const std::string& name, const std::string& content) {
        WriteWholeFile(folder_.GetPath() / name, content);
    }
    void WriteEmpty(const std::string& version) {
        Write("ZOLTDEF.ID", "1.2\r\nPIER\r\n2024061501\r\nM\xF6wen\r\n" + version + "\r\n");
        for (const char* name : {"MSGDEF.FIL", "CLSDEF.FIL", "FLDDEF.FIL", "SETDEF.FIL", "FFIRNDEF.FIL",
                                 "DICODEDEF.FIL", "BINENC.FIL"}) {
            Write(name, "");
        }
    }
    /// The text form.
    void WriteText(const std::string& version, const std::string& fields, const std::string& classes) {
        WriteEmpty(version);
        Write("MSGDEF.FIL",
              "{ \"ID\" 0 \"C\" \"\" \"\" \"\" \"\" \"\" \"\" \"\" Y 0 0 0 \"\" \"\" \"\" \"\" \"\" \"\""
              " [] [] [] }");
        Write("FLDDEF.FIL", fields);
        Write("CLSDEF.FIL", classes);
    }
    File Read() { return ReadMissionFile(folder_.GetPath()); }

    const TemporaryDirectory folder_;
};

std::string Bytes(std::uint32_t number) {
    return {static_cast<char>(number >> 24), static_cast<char>(number >> 16), static_cast<char>(number >> 8),
            static_cast<char>(number)};
}
std::string Bytes(const std::string& text) {
    return Bytes(static_cast<std::uint32_t>(text.size() + 1)) + text + '\0';
}
std::string Record(const std::string& payload) {
    return Bytes(static_cast<std::uint32_t>(payload.size())) + payload;
}

TEST_F(HandWritten, BinaryRecordsOfVersion6HaveTheirMembersInPlace) {  // for good: such files are in use
    WriteEmpty("V6");
    const std::string none = Bytes(0xFFFFFFFF);
    Write("FLDDEF.FIL",
          Record(Bytes(7) + Bytes("0012/003"s) + Bytes("CL"s) + Bytes("FC"s) + Bytes(99) + Bytes("kept"s) +
                 "T" + Bytes(1) + Bytes(300) + Bytes(5) + Bytes("kept 2"s) + "I" + Bytes("DEPTH"s) +
                 Bytes("help"s) + none + Bytes("F(N3),V(ALL):"s) + Bytes("MFS"s) +
                 // two codes, the second with the code itself behind its key
                 Bytes(2) + Bytes(41) + Bytes(0) + Bytes(42) + Bytes(1) + Bytes(42) + Bytes("X"s) + none +
                 none));
    Write("SETDEF.FIL", Record(Bytes("SHIP"s) + Bytes("CL"s) + Bytes(1) + Bytes(2) + none + Bytes("/A  /B"s) +
                               none + Bytes("help"s) + Bytes("NAME"s) + Bytes("plain"s) + Bytes("comment"s) +
                               Bytes("remarks"s) + Bytes("example"s) + Bytes("note"s) +
                               // one alternative with one function
                               Bytes(1) + Bytes(7) + Bytes("0012/003"s) + Bytes("CL"s) + "L" + Bytes(3) +
                               "M" + "*" + Bytes("DE"s) + Bytes("label"s) + "a" + "p" + Bytes("its help"s) +
                               "k" + Bytes("mfs"s) + Bytes(1) + "m" + Bytes("function"s) + none +
                               // one default, and a negative number of named positions
                               Bytes(1) + Bytes(3) + "!" + Bytes("5"s) + Bytes(0x80000000)));
    Write("BINENC.FIL", Record(Bytes("0012/003"s) + Bytes("CL"s) + "U" + Bytes(1) + Bytes(2) + Bytes(3) +
                               Bytes(4) + Bytes(5) + Bytes(6) + Bytes(7) + Bytes("[0-9]+"s)) +
                            "\0\0"s);  // a length that is cut off ends the file

    const File file = Read();
    EXPECT_EQ(file.description, "Möwen");
    const Field& field = file.fields.at(0);
    EXPECT_EQ(field.fieldNumber, 7);
    EXPECT_EQ(field.id + field.className + field.formatClassName, "0012/003CLFC");
    EXPECT_EQ(field.kind, 'T');
    EXPECT_EQ(field.maximumLength, 300u);
    EXPECT_EQ(field.acnType, 'I');
    EXPECT_EQ(field.name + field.help + field.explanation + field.fieldTemplate + field.mfsLabel,
              "DEPTHhelpF(N3),V(ALL):MFS");
    ASSERT_EQ(field.codes.size(), 2u);
    EXPECT_EQ(field.codes[1].key, 42);

    const Set& set = file.sets.at(0);
    EXPECT_EQ(set.type, 2u);
    EXPECT_EQ(set.columnHeader + set.help + set.name + set.plainConditions + set.remarks + set.example +
                  set.note,
              "/A  /BhelpNAMEplainremarksexamplenote");
    const Alternative& alternative = set.alternatives.at(0);
    EXPECT_EQ(alternative.position, 3);
    EXPECT_EQ(std::string({alternative.justification, alternative.occurrence, alternative.repeated}), "LM*");
    EXPECT_EQ(alternative.descriptor + alternative.label + alternative.help + alternative.mfsLabel,
              "DElabelits helpmfs");
    EXPECT_EQ(alternative.functions.at(0).name, "function");
    EXPECT_EQ(set.defaults.at(0).value, "5");
    EXPECT_TRUE(set.positions.empty());
    EXPECT_EQ(file.encodings.at(0).postOffset, 6u);
    EXPECT_EQ(file.encodings.at(0).regularExpression, "[0-9]+");
}

constexpr char kClassBeforeVersion5[] =
    "{ 0 \"C\" / - : / / \\000 69 \"CONT\" \"FREE\" 0 0 0 1 \\  0 \\0  \\000\\000\\000\\000 "
    "\\000\\000\\000\\000\\000"
    " \\000\\000\\000\\000\\000 \"A\" \"B\" \"\" \"\" \"\" \"\" \"\" \"\" \"rules\" \"acn\" * . \"help\" ";

TEST_F(HandWritten, OldTextRecordsAreCompletedAsTheirVersionMeansIt) {
    std::string type = "O T H G O L D";
    for (int i = 7; i < 80; ++i) type += "\\000";
    WriteText("X4",
              "{ 1 \"0012/003\" \"C\" \"FC\" 0 \"\" E 1 2 3 \"\" \\101 \"a \\\"b\\\" \\\\\" \"\" \"\" \"\" [ "
              "5 - ] } \n",
              kClassBeforeVersion5 + type + " \"\" \"\" [ ] [ 1 2 ! \"v\" ] [ ] }");
    Write("FFIRNDEF.FIL", "{ \"0012\" \"C\" \"d\" \"\" \"r\" \"doc\" [ \"0001/001\" \"C\" \"dropped\" ] }");
    const File file = Read();
    EXPECT_EQ(file.fields.at(0).acnType, 'A');
    EXPECT_EQ(file.fields[0].name, "a \"b\" \\");
    EXPECT_EQ(file.fields[0].formatClassName, "FC");
    EXPECT_EQ(file.fields[0].codes.at(0).key, 5);
    EXPECT_EQ(file.formats.at(0).relatedDocuments, "doc");
    EXPECT_EQ(file.formats[0].components.at(0).label, "");
    const Class& messageClass = file.classes.at(0);
    EXPECT_EQ(messageClass.endOfSetMarker, "//");
    EXPECT_EQ(messageClass.firstElemental, "0001");
    EXPECT_EQ(messageClass.freeTextContinuation, "FREE");
    EXPECT_EQ(messageClass.wildCard, '*');
    EXPECT_EQ(messageClass.type, "OTHGOLD");
    EXPECT_EQ(messageClass.maximumLines, 100);
    EXPECT_EQ(messageClass.acnConditions, "acn");
    EXPECT_EQ(messageClass.defaults.at(0).value, "v");
}

TEST_F(HandWritten, VersionOneHasTheFewestMembers) {
    WriteEmpty("V1");
    Write("FLDDEF.FIL", Record(Bytes(1) + Bytes("0012/003"s) + Bytes("CL"s) + Bytes(0) + Bytes(""s) + "E" +
                               Bytes(1) + Bytes(2) + Bytes(3) + "S" + Bytes("N"s) + Bytes("h"s) +
                               Bytes("e"s) + Bytes(""s) + Bytes(0)));
    const Field field = Read().fields.at(0);
    EXPECT_EQ(field.formatClassName, "CL");
    EXPECT_EQ(field.acnType, 'S');
    EXPECT_EQ(field.explanation, "e");
}

TEST_F(HandWritten, WhatIsWrongIsSaidWithItsPlace) {
    const std::string code = "{ 1 \"A\" \"\" \"\" }";
    const std::string hugeText = Bytes(1) + Bytes(0x7FFFFFFF) + "A";
    const struct {
        std::string name, content, failure;
    } cases[] = {
        {"ZOLTDEF.ID", "1.2\nA\nB\nC\nV7\n", "Version 7 not known"},
        {"ZOLTDEF.ID", "1.2\nA\nB\nC\n\n", "Version 0 not known"},
        {"ZOLTDEF.ID", "1.2\nA\nB\nC\nV6", "fewer than five lines"},
        {"DICODEDEF.FIL", Record(hugeText), "Read error in file DICODEDEF.FIL"},
        {"DICODEDEF.FIL", Record(Bytes(1)), "too short"},
        {"DICODEDEF.FIL", Bytes(5) + "AB", "cut off"},
        {"SETDEF.FIL", Bytes(0xFFFFFFFF), "cut off"},
    };
    for (const auto& [name, content, failure] : cases) {
        WriteEmpty("V6");
        Write(name, content);
        EXPECT_THAT(FailureOf(folder_.GetPath()), HasSubstr(failure));
    }

    for (const char* broken :
         {"{ 1 \"A\" \"\" \"\"", "{ 1 \"A\" \"\" }", "{ 1 \"A\" \"\" \"\" \"\" }", "{ x \"A\" \"\" \"\" }",
          "{ 1 \"\\477\" \"\" \"\" }", "{ 1 \"\\x\" \"\" \"\" }", "{ 1 \"A", "}"}) {
        WriteMissionFile(SampleCatalogue(), folder_.GetPath());
        Write("DICODEDEF.FIL", code + broken);
        EXPECT_THAT(FailureOf(folder_.GetPath()), HasSubstr("Read error in file DICODEDEF.FIL at")) << broken;
    }
}

TEST_F(HandWritten, MessagesWithoutUsableIdentifierAreLeftOut) {
    File file = SampleCatalogue();
    file.messages.resize(3);
    file.messages[0].id = "";
    const std::string longest = std::string(19, 'A') + "Ø";
    file.messages[1].id = longest;
    file.messages[2].id = std::string(21, 'A');
    WriteMissionFile(file, folder_.GetPath());
    boost::filesystem::rename(folder_.GetPath() / "DICODEDEF.FIL", folder_.GetPath() / "dicodede.fil");
    const File read = Read();
    ASSERT_EQ(read.messages.size(), 1u);
    EXPECT_EQ(read.messages[0].id, longest);
    EXPECT_EQ(read.codes.size(), file.codes.size());
}

}  // namespace
}  // namespace Legacy::Mission
