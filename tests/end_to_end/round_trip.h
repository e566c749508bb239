#pragma once

#include <string>

#include <dunex/engine.h>
#include <gtest/gtest.h>

#include "end_to_end/libxml_standard.h"
#include "end_to_end/message_trips.h"

// What must hold for each right message: the engine knows it, finds nothing wrong, and brings it through all
// its forms.

/// The one message that the text is.
inline Dunex::Engine::MsgId Identify(std::string text, const std::string& name) {
    Dunex::Engine::SchemaReference standard;
    const Dunex::Engine::MessageIdListHandle candidates = Dunex::Engine::IdentifyMsg(AsRaw(text), &standard);
    if (!candidates) {
        ADD_FAILURE() << "is unknown";
        return {};
    }
    EXPECT_FALSE(candidates->next) << "has several candidates";
    EXPECT_EQ(candidates->id.mtfId, name);
    return candidates->id;
}

inline void ExpectNoErrorBut(int allowed, std::string text) {
    Dunex::Engine::SchemaReference standard;
    int status = 0;
    const auto answer = Dunex::Engine::IdentifyAndValidateMsg(AsRaw(text), Dunex::Engine::kReportAllErrors,
                                                              &standard, &status, false);
    for (const auto* error = answer.get<1>().get(); error; error = error->next) {
        EXPECT_EQ(error->code, allowed)
            << "in line " << error->line << ", set " << error->set_name << ", field " << error->element_name;
    }
}

/// Byte for byte, from its tree and from XML that the schema allows.
inline void ExpectToComeBack(const std::string& text, const std::string& name, const LibXml::Schema& schema,
                             int allowedError = 0) {
    const MessageTrips trips(Identify(text, name));
    ExpectNoErrorBut(allowedError, text);

    const MessageReading read = trips.Read(text);
    EXPECT_FALSE(read.errors);
    EXPECT_EQ(trips.Write(read.tree, 't'), text);

    const std::string xml = trips.Write(read.tree, 'x');
    EXPECT_TRUE(LibXml::IsValid(LibXml::Read(xml), schema)) << xml;
    const MessageReading readXml = trips.Read(xml);
    EXPECT_EQ(readXml.form, 'x');
    EXPECT_EQ(trips.Write(readXml.tree, 't'), text) << xml;
    ExpectNoErrorBut(allowedError, xml);

    const MessageReading wrapped = trips.Read(trips.Write(read.tree, 't', true));
    EXPECT_EQ(MessageTrips::PlacesOf(wrapped.tree.get()), MessageTrips::PlacesOf(read.tree.get()));
}
