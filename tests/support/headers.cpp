// Empty: the program only exists for its precompiled headers, and main comes from gtest_main.
