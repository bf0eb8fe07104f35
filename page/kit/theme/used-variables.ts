/**
 * The variables that the page's sources name, which a build puts here (tools/used-variables.mjs).
 * Without a build it isn't known.
 */
export const usedVariables: ReadonlySet<string> | null = null;
