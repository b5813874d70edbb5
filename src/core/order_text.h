// Summation orders for floats, written as text. Since every operation rounds, the order affects the
// last bits of a sum and must not change.
//
//   "(s3+64)+5"  "+" adds its two operands; "s" is the sum so far, "p" a partial sum, "z" zero
//   "201"        product 2, to which products 0 and 1 are added by fma, with one rounding each
//
// Digits number the products of pixels and coefficients, or the pixels themselves; "a" to "f" stand
// for 10 to 15. A text can hold several orders, separated by spaces.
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

// One of the orders, parsed into a list of operations, whose operands are results of earlier ones.
struct Operations {
  struct Operation {
    char symbol;  // as in the text; "#" is a product, "*" adds one by fma
    // Indices of the operations that yield the operands. The number of a product is in `left` for
    // "#", and in `right` for "*".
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
  // These return the index of the operation that yields the value.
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
  if constexpr (symbol == 'p') return values.partial;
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

// Computes a sum in one of the orders. `values` provides the operands, with those of these members
// that the text uses:
//
//   product<i>()
//   addProduct<i>(sum)  the sum plus product i, rounded once
//   partial             the partial sum "p"
template <const Orders& orders, int index, typename Values, typename V>
NUQI_INLINE V sumInOrder(const Values& values, V sum) {
  constexpr int count = operationsOf<orders, index>.count;
  return computeAll<operationsOf<orders, index>>(
      values, sum, std::make_integer_sequence<int, count>());
}

// The summation orders for starting a sum with a group of products, and for adding a group to a
// sum. Empty if that never happens.
struct GroupOrders {
  Orders first, later;
};

// The one of these orders that a rule uses for its first group, or for later ones. Its table
// `orders` has an entry for each number of taps, from 0 on.
template <typename Rule, int taps, bool isLater>
constexpr Orders groupOrder = isLater ? Rule::orders[taps].later : Rule::orders[taps].first;

}  // namespace nuqi
