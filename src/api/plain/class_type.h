#pragma once

/// The text formats that classes of messages have: CLASS_DEFINITION_T::class_type.
enum ClassType : int {
    kAdatp3 = 1,
    kScodaf = 2,
    kUsmtf = 4,
    kAdforms = 8,
    kVmf = 16,
    kOthGold = 32,
    kTedir = 64,
};
