/** What some models write before the names of their tools. */
const PREFIX = /^(?:functions?|tools?|default_api|api)[.:/]/i;
/** What some servers leave behind them, as in `read_file<|channel|>commentary`. */
const MARKS = /<\|.*$/s;

/** What models call the arguments of a call. */
export const INPUT_KEYS = [
  'arguments',
  'parameters',
  'input',
  'args',
  'kwargs',
  'params',
  'tool_input',
  'action_input',
];

/**
 * Returns the name that is meant, such as `read_file` by `functions.readFile`, or undefined if it could be
 * several or none.
 */
export function findMeant(name: string, names: string[]): string | undefined {
  if (names.includes(name)) return name;
  const written = name.trim().replace(PREFIX, '').replace(MARKS, '');
  if (names.includes(written)) return written;
  const meant = names.filter((one) => plain(one) === plain(written));
  return meant.length === 1 ? meant[0] : undefined;
}

function plain(name: string): string {
  return name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')
    .replace(/s$/, '');
}
