// A work buffer or spec of exactly the reported size: an unreadable page follows it, or lies in
// front of it, so that a byte too far shows. Its address is as the size has it, mostly odd, or, in
// front, a multiple of 4096.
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
    blockBytes_ = inside + 2 * pageSize;
    void* const block =
        mmap(nullptr, blockBytes_, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (block == MAP_FAILED) std::abort();
    block_ = static_cast<char*>(block);
    mprotect(block_, pageSize, PROT_NONE);
    mprotect(block_ + pageSize + inside, pageSize, PROT_NONE);
    data_ = block_ + pageSize + (guard == Guard::Behind ? inside - bytes : 0);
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
