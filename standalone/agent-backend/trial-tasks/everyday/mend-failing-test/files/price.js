/** Returns the price in cents. From ten pieces on, each is 10 % cheaper. */
export function priceOf(pieces, centsEach) {
  const discount = pieces > 10 ? 0.1 : 0;
  return Math.round(pieces * centsEach * (1 - discount));
}
