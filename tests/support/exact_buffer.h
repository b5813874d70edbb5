// A work buffer or spec of exactly the reported size, between at least as many unreadable bytes on
// either side, so that a byte too far shows, and a whole area too far as well. It ends where these
// begin, or begins where they end. Its address is as the size has it, mostly odd, or, in the second
// case, a multiple of 4096. Sizes that are multiples of 32 don't show a forgotten alignment.
//
//   int size;
//   ASSERT_EQ(nuqiFilterBoxBorderGetBufferSize(roi, mask, nuqDataType8u, 1, &size), nuqOk);
//   ExactBuffer buffer(size);
//   nuqiFilterBoxBorder_8u_C1R(..., buffer.data());
#pragma once

#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace nuqi::test {

class ExactBuffer {
 public:
  enum class Guard {
    Behind,
    InFront
  };

  explicit ExactBuffer(int64_t bytes, Guard guard = Guard::Behind) {
    const int64_t inside = (bytes + pageSize - 1) / pageSize * pageSize;
    const int64_t outside = inside + pageSize;
    blockBytes_ = outside + inside + outside;
    void* const block =
        mmap(nullptr, blockBytes_, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (block == MAP_FAILED) std::abort();
    block_ = static_cast<char*>(block);
    mprotect(block_ + outside, inside, PROT_READ | PROT_WRITE);
    data_ = block_ + outside + (guard == Guard::Behind ? inside - bytes : 0);
    std::memset(data_, 0xA5, bytes);  // as floats and indices, garbage that shows
  }
  ExactBuffer(const ExactBuffer&) = delete;
  ExactBuffer& operator=(const ExactBuffer&) = delete;
  ~ExactBuffer() { munmap(block_, blockBytes_); }

  template <typename T = uint8_t>
  T* data() {
    return reinterpret_cast<T*>(data_);
  }

 private:
  static constexpr int64_t pageSize = 4096;
  char* block_;
  int64_t blockBytes_;
  char* data_;
};

}  // namespace nuqi::test
