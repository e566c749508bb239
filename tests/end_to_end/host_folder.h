#pragma once

#include <gtest/gtest.h>

#include "end_to_end/own_host.h"

/// A test that is a host with settings of its own, in the current folder.
class HostFolder : public testing::Test {
    const OwnHost host_;

protected:
    const boost::filesystem::path& folder_ = host_.folder;
};
