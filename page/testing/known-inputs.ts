/**
 * For properties that are tried with random inputs: the same ones in each run, so that a fault they would
 * find by chance doesn't stop whoever has changed something else. Another seed looks for new ones.
 */
export const KNOWN_INPUTS = { seed: 1 };
