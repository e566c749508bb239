#include <dunex/mtf_node.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

#include <gtest/gtest.h>

#include "api/tree/tree_text.h"

using namespace Dunex::Engine;

namespace {

using Bytes = std::vector<unsigned char>;

Bytes Encode(const MtfNode* tree) {
    CS_BUFFER_T buffer{};
    EXPECT_EQ(__E_parse_node_t(&buffer, tree), 0);
    Bytes bytes(buffer.data, buffer.data + buffer.position);
    std::free(buffer.data);
    return bytes;
}

/// Reads a tree out of memory of just this size.
int Decode(Bytes bytes, OwnedTree& tree) {
    CS_BUFFER_T buffer{static_cast<std::uint32_t>(bytes.size()), bytes.data(), 0};
    MtfNode* first = nullptr;
    const int status = __D_parse_node_t(&buffer, &first);
    tree = Own(first);
    return status;
}

OwnedTree SampleTree() {
    MtfNode* composite = With(CreateCompositeFieldNode(4, 2000),
                              {WithValue(CreateComponentNode(4, 2, 1), ""), CreateComponentNode(4, 2, 40)});
    MtfNode* group = With(CreateFieldGroupNode(3, 1), {Field(3, 1, "A"), composite});
    OwnedTree tree = Own(With(CreateSegmentNode(1), {With(CreateSetNodeWithValidity(2, false), {group})}));
    tree->AddSibling(CreateSetNode(6));
    return tree;
}

TEST(TreeCodec, WritesBigEndianWords) {
    const OwnedTree set = Own(With(CreateSetNode(12), {Field(13, 1, "AB")}));
    EXPECT_EQ(Encode(set.get()),
              (Bytes{0, 0, 0, 1, 0, 0, 6, 0x12, 0, 0, 0, 1, 0, 2, 6, 0x9C, 0, 0, 0, 3, 0x41, 0x42, 0}));
    EXPECT_EQ(Encode(nullptr), (Bytes{0, 0, 0, 0}));
}

TEST(TreeCodec, ReadsBackWhatWasWritten) {
    const OwnedTree tree = SampleTree();
    OwnedTree again = Own(nullptr);
    ASSERT_EQ(Decode(Encode(tree.get()), again), 0);
    EXPECT_EQ(TreeText(again.get()), TreeText(tree.get()));
    ASSERT_EQ(Decode(Encode(nullptr), again), 0);
    EXPECT_EQ(again.get(), nullptr);
}

TEST(TreeCodec, CutAndAlteredBytesGiveAnotherTreeOrAFailure) {
    const Bytes whole = Encode(SampleTree().get());
    OwnedTree tree = Own(nullptr);
    for (std::size_t length = 0; length < whole.size(); ++length) {
        EXPECT_EQ(Decode(Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)), tree),
                  -99010);
        EXPECT_EQ(tree.get(), nullptr);
    }

    for (std::size_t place = 0; place < whole.size(); ++place) {
        for (int value = 0; value < 256; ++value) {
            Bytes altered = whole;
            altered[place] = static_cast<unsigned char>(value);
            const int status = Decode(altered, tree);
            if (status == 0) {
                TreeText(tree.get());  // reads all of it
            } else {
                EXPECT_EQ(status, -99010);
                EXPECT_EQ(tree.get(), nullptr);
            }
        }
    }
}

TEST(TreeCodec, RefusesMoreThanAThousandLevels) {
    const auto nested = [](int levels) {
        Bytes bytes;
        const Bytes segment{0, 0, 0, 1, 0, 0, 0, 0x10};
        for (int i = 0; i < levels; ++i) bytes.insert(bytes.end(), segment.begin(), segment.end());
        bytes.insert(bytes.end(), 4, 0);
        return bytes;
    };
    OwnedTree tree = Own(nullptr);
    EXPECT_EQ(Decode(nested(1000), tree), 0);
    EXPECT_EQ(Encode(tree.get()), nested(1000));
    EXPECT_EQ(Decode(nested(1001), tree), -99010);
}

}  // namespace
