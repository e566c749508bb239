#pragma once

#include <string>

#include "end_to_end/message_trips.h"
#include "fuzz/require.h"
#include "own_settings.h"

/// What the host of a fuzz program has installed.
struct FuzzedMessages {
    void (*import)();
    Dunex::Engine::MsgId unidentified;  ///< as which texts are read that nobody identifies
};

inline FuzzedMessages OfSampleStandard() {
    return {ImportSampleStandard, {"urn:huts:mtf:RARUVUZO:1.0", "RARUVUZO 1.0", "HUT REPORT"}};
}

inline FuzzedMessages OfSampleCatalogue(const Dunex::Engine::MsgId& unidentified) {
    const auto import = [] {
        Dunex::Engine::ImportMissionFile(nullptr, DUNEX_SOURCE_DIR "/examples/catalogue/mission/ZOLTDEF.ID",
                                         true);
    };
    return {import, unidentified};
}

/// Once in a process.
inline void Prepare(const FuzzedMessages& messages) {
    [[maybe_unused]] static const bool isReady = [&] {
        LoadOwnSettings();
        messages.import();
        return true;
    }();
}

/// What a host may ask about a text, and what must hold for each.
inline void CheckMessage(std::string text, const FuzzedMessages& messages) {
    using namespace Dunex::Engine;
    Prepare(messages);

    SchemaReference standard;
    const MessageIdListHandle candidates = IdentifyMsg(AsRaw(text), &standard);
    // A text may begin like a binary message: that is for another target.
    const bool isText = candidates && !GetMsgDef(candidates->id)->binary;
    const MsgId message = isText ? candidates->id : messages.unidentified;
    for (const bool keepUnrecognised : {false, true}) {
        const std::string fault = MessageTrips(message, keepUnrecognised).FindFault(text);
        Require(fault.empty(), fault);
    }
    for (const char form : {'t', 'x'}) ReformatMsg(&message, AsRaw(text), form);
    std::string before, content, after;
    ExtractBuffer(text.data(), &message, &before, &content, &after, static_cast<unsigned>(text.size()),
                  false);

    int status = 0;
    const auto answer = IdentifyAndValidateMsg(AsRaw(text), kReportAllErrors, &standard, &status, false);
    const MtfNode* const tree = answer.get<2>().get();
    if (!tree) return;
    MsgGhost(*answer.get<0>(), tree);
    if (answer.get<1>()) return;

    const MessageTrips trips(*answer.get<0>());
    const std::string asText = trips.Write(answer.get<2>(), 't');
    for (const char form : {'t', 'x'}) {
        const std::string written = trips.Write(answer.get<2>(), form);
        const MessageReading again = trips.Read(written);
        Require(!again.errors, "A right message is wrong when it is written again:\n" + written);
        const std::string lastly = trips.Write(again.tree, 't');
        Require(lastly == asText, "A right message has changed, from\n" + asText + "\nto\n" + lastly);
    }
}
