// Nothing: gtest_main has the program.
