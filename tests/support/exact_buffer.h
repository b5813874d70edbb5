// A work buffer or spec of exactly the reported size. It ends right before inaccessible memory, or,
// with Guard::InFront, starts right after it, so that any access beyond that end crashes. At the
// other end, up to 4095 accessible bytes separate it from inaccessible memory. Both inaccessible
// parts are larger than the buffer, so that accesses which are off by a whole area crash, too.
//
// In the first case the address depends on the size and is mostly unaligned, but sizes that are
// multiples of 32 don't reveal a missing alignment. In the second case it is a multiple of 4096.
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
    std::memset(data_, 0xA5, bytes);  // garbage that stands out as floats and as indices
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
