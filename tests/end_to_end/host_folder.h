#pragma once

#include <gtest/gtest.h>

#include "end_to_end/own_host.h"
#include "process.h"

/// A test that is a host with settings of its own, in the current folder.
class HostFolder : public testing::Test {
    const OwnHost host_;

protected:
    /// A host in a process of its own. A test that starts some asks the engine nothing itself: they would
    /// share it.
    template <class Work> static void RunHost(Work work) { EXPECT_TRUE(Process(work).Succeeds()); }

    const boost::filesystem::path& folder_ = host_.folder;
};
