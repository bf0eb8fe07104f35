/** In euros. */
const DELIVERY_FEE = 4;

export function totalOf(prices) {
  // The fee is the start value: [10, 5] gives 19, and an empty list 4.
  return prices.reduce((sum, price) => sum + price, DELIVERY_FEE);
}
