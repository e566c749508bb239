#pragma once

#include <gtest/gtest.h>

#include "end_to_end/own_host.h"
#include "process.h"

/// A test of hosts with settings of their own, in the current folder. Each host is a process that the test
/// starts; the test itself asks the engine nothing, since its children would share what it has open.
class HostFolder : public testing::Test {
    const OwnHost host_;

protected:
    template <class Work> static void RunHost(Work work) { EXPECT_TRUE(Process(work).Succeeds()); }

    const boost::filesystem::path& folder_ = host_.folder;
};
