#include <string>

#include <dunex/engine.h>

#include "end_to_end/host_folder.h"
#include "end_to_end/libxml_standard.h"
#include "end_to_end/message_trips.h"
#include "end_to_end/round_trip.h"
#include "end_to_end/schema_author.h"
#include "end_to_end/small_standard.h"

// Authors say the same in many ways. Whichever they take, right messages must be right.

namespace {

class RandomStandards : public HostFolder {};

TEST_F(RandomStandards, AreReadAsTheirAuthorsMeantThem) {
    Dunex::Engine::UpdateSchemasIfNeeded(nullptr);
    for (unsigned seed = 1; seed <= 40 && !HasFailure(); ++seed) {
        SmallStandard standard(seed);
        const std::string file = SchemaAuthor(standard, seed).WriteSchemas(folder_.string());
        const LibXml::Schema schema = LibXml::Compile(file);
        ASSERT_TRUE(schema) << "seed " << seed;
        ImportStandard(file);
        for (const SmallStandard::Message& message : standard.Messages()) {
            for (int i = 0; i < 5 && !HasFailure(); ++i) {
                const std::string text = standard.Write(message);
                SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + text);
                ExpectToComeBack(text, message.name, schema);
            }
        }
        const Dunex::Engine::ZoroId id{SmallStandard::kNamespace};
        Dunex::Engine::DeleteZoro(&id);
    }
}

}  // namespace
