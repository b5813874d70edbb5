// Orders in which floats are added up, written as text. Floats round after every operation, so the
// order shows in the last bit of a sum.
//
//   "(s3+64)+5"  "+" adds its two sides; "s" is the sum so far, "p" a part at hand, "z" zero
//   "201"        product 2, onto which 0 and then 1 are added with a single rounding each
//
// Numbers are products of pixels and coefficients, or pixels themselves. Those beyond 9 are called
// a to f. A text can hold several orders, with spaces between them.
#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/register.h"

namespace nuqi {

struct Orders {
  char text[100] = {};

  constexpr Orders() = default;
  template <size_t size>
  constexpr Orders(const char (&orders)[size]) {
    std::copy_n(orders, size, text);
  }

  constexpr bool isEmpty() const { return text[0] == 0; }
  constexpr bool has(char symbol) const {
    return std::find(std::begin(text), std::end(text), symbol) != std::end(text);
  }
};

// One of the orders as a list of operations. Each makes a value, some of them out of earlier ones.
struct Operations {
  struct Operation {
    char symbol;  // as in the text, "#" for a number, or "*" for a product that is added
    int8_t left = 0, right = 0;
  };
  Operation all[50] = {};
  int count = 0;

  constexpr Operations(const Orders& orders, int index) {
    const char* text = orders.text;
    for (; index > 0; ++text) index -= *text == ' ';
    readSum(text);
  }

 private:
  constexpr int8_t add(Operation operation) {
    all[count] = operation;
    return static_cast<int8_t>(count++);
  }
  // These return the place of the value in the list.
  constexpr int8_t readSum(const char*& text) {
    int8_t sum = readTerm(text);
    while (*text == '+') sum = add({'+', sum, readTerm(++text)});
    return sum;
  }
  constexpr int8_t readTerm(const char*& text) {
    int8_t value = 0;
    if (*text == '(') {
      value = readSum(++text);
      ++text;
    } else if (isNumber(*text)) {
      value = add({'#', numberOf(*text++)});
    } else {
      value = add({*text++});
    }
    while (isNumber(*text)) value = add({'*', value, numberOf(*text++)});
    return value;
  }
  static constexpr bool isNumber(char symbol) {
    return (symbol >= '0' && symbol <= '9') || (symbol >= 'a' && symbol <= 'f');
  }
  static constexpr int8_t numberOf(char symbol) {
    return static_cast<int8_t>(symbol <= '9' ? symbol - '0' : symbol - 'a' + 10);
  }
};

template <const Orders& orders, int index>
constexpr Operations operationsOf{orders, index};

template <char symbol, int left, int right, typename Values, typename V>
NUQI_INLINE V compute(const Values& values, const V* earlier, V sum) {
  if constexpr (symbol == '+') return earlier[left] + earlier[right];
  if constexpr (symbol == '*') return values.template addProduct<right>(earlier[left]);
  if constexpr (symbol == '#') return values.template product<left>();
  if constexpr (symbol == 's') return sum;
  if constexpr (symbol == 'p') return values.part;
  if constexpr (symbol == 'z') return V{};
}
template <const Operations& operations, typename Values, typename V, int... i>
NUQI_INLINE V computeAll(const Values& values, V sum, std::integer_sequence<int, i...>) {
  V results[sizeof...(i)] = {};
  ((results[i] = compute<operations.all[i].symbol, operations.all[i].left, operations.all[i].right>(
        values, results, sum)),
   ...);
  return results[sizeof...(i) - 1];
}

// Adds up in one of the orders. Values are an object that has, as far as the text needs them,
//
//   product<i>()
//   addProduct<i>(sum)  the sum with the product on top of it, rounded once
//   part
template <const Orders& orders, int index, typename Values, typename V>
NUQI_INLINE V sumInOrder(const Values& values, V sum) {
  constexpr int count = operationsOf<orders, index>.count;
  return computeAll<operationsOf<orders, index>>(
      values, sum, std::make_integer_sequence<int, count>());
}

}  // namespace nuqi
