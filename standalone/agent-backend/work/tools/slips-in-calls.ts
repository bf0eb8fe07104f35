import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { isRecord } from '#api/json.ts';
import { parseLooseJson } from './slips-in-json.ts';

type Input = Record<string, unknown>;

/** A list that is written as text may have slips of its own. */
const MOST_CORRECTIONS = 3;
/** What some models write for arguments that they leave out. */
const NOTHING = /^(?:\s*(?:0|none|null|undefined))?\s*$/i;

/** How small models call arguments that they have learned under another name. */
const OTHER_NAMES: Record<string, RegExp> = {
  path: /^(target_?)?(file|folder|dir|directory)(_?(name|path))?$/i,
  content: /^(text|data|body|(file_?)?(contents|content|text))$/i,
  command: /^(cmd|script|(shell|bash)_?command)$/i,
  old_text: /^(old|search|find|old_?(str|string|content))$/i,
  new_text: /^(new|replace|replacement|new_?(str|string|content))$/i,
  pattern: /^(query|regexp?|search(_?(term|text))?)$/i,
  query: /^(q|search(_?(term|query))?)$/i,
  url: /^(uri|link|href|address|web_?(page|site))$/i,
  question: /^(text|message|prompt|query)$/i,
  items: /^(todos|tasks|list)$/i,
  purpose: /^(explanation|reason|description)$/i,
};
/** Under their other names, the rest are only taken by tools that can't do without. */
const UNMISTAKABLE = ['path', 'purpose'];
/** What may stand beside arguments that are wrapped. */
const AROUND_ARGUMENTS = ['name', 'tool', 'type', 'id'];
const REMARK = /^(explanation|reason|reasoning|thoughts?|description)$/i;
/** Arguments that ask for what happens anyway. Without others, a call might do something else. */
const GRANTED = new Map([
  ['append', /^false$/i],
  ['dry_run', /^false$/i],
  ['overwrite', /^true$/i],
  ['mode', /^(w|write|overwrite)$/i],
  ['create_dirs', /^true$/i],
  ['is_background', /^false$/i],
  ['encoding', /^utf-?8$/i],
  ['cwd', /^\.?$/],
  ['workdir', /^\.?$/],
]);

/** Reads a tool's arguments. Slips are put right, but only in what is refused otherwise. */
export function readArguments(schema: z.ZodObject, given: unknown) {
  // Some models send null for arguments that they leave out.
  const values = Object.entries(Object(given)).filter(([, value]) => value !== null);
  const input = Object.fromEntries(values);
  const read = readValues(schema, input);
  if (read.success) return read;
  const again = readValues(schema, withMeantNames(input, schema));
  return again.success ? again : read;
}

function readValues(
  schema: z.ZodObject,
  input: Input,
  left = MOST_CORRECTIONS,
): ReturnType<z.ZodObject['safeParse']> {
  const read = schema.safeParse(input, { error: nameArguments });
  if (read.success || left === 0) return read;
  const corrected = structuredClone(input);
  for (const issue of read.error.issues) correct(corrected, issue);
  if (isDeepStrictEqual(corrected, input)) return read;
  const again = readValues(schema, corrected, left - 1);
  return again.success || again.error.issues.length < read.error.issues.length ? again : read;
}

function correct(input: Input, issue: z.core.$ZodIssue): void {
  const { path } = issue;
  const key = path.at(-1) ?? '';
  const holder = path.slice(0, -1).reduce((one, step) => Object(one)[step], input as unknown);
  const value = Object(holder)[key];
  const wantsText = issue.code === 'invalid_type' && issue.expected === 'string';
  const meant = wantsText ? textIn(value, key, input) : valueIn(value);
  if (meant !== undefined) Object(holder)[key] = meant;
  else if (NOTHING.test(String(value)) && !Array.isArray(holder)) delete Object(holder)[key];
}

/** Returns the number, truth value, list or object that stands in a text. */
function valueIn(text: unknown): unknown {
  if (typeof text !== 'string') return undefined;
  return /^\s*(?:\d+|true|false|[[{].*)\s*$/is.test(text) ? parseLooseJson(text) : undefined;
}

/** Returns the text that is meant by a list with nothing else, by lines, or by the data of a JSON file. */
function textIn(value: unknown, key: PropertyKey, { path }: Input): string | undefined {
  if (key === 'content' && /\.json$/i.test(String(path)) && Object(value) === value) {
    return JSON.stringify(value, null, 2);
  }
  if (!Array.isArray(value) || !value.every((one) => typeof one === 'string')) return undefined;
  if (value.length === 1) return value[0];
  if (key === 'command') return commandIn(value);
  const areLines = key === 'content' && value.length > 0 && !value.join('').includes('\n');
  return areLines ? value.join('\n') : undefined;
}

/** Some models name the program and its arguments one by one, or run a shell themselves. */
function commandIn(words: string[]): string | undefined {
  const [shell = '', option = '', command] = words;
  if (words.length === 3 && /^(\/bin\/)?(ba|z)?sh$/.test(shell) && /^-l?c$/.test(option)) {
    return command;
  }
  return words.every((word) => /^[\w./:=@+-]+$/.test(word)) ? words.join(' ') : undefined;
}

function withMeantNames(input: Input, { shape }: z.ZodObject): Input {
  const names = Object.keys(shape);
  const meant: Input = {};
  const unknown: [string, unknown][] = [];
  for (const [key, value] of Object.entries(unwrapped(input, names))) {
    if (names.includes(key)) meant[key] = value;
    else if (!GRANTED.get(key)?.test(String(value))) unknown.push([key, value]);
  }
  const missing = names.filter((name) => !(name in meant));
  const needed = missing.filter(
    (name) =>
      UNMISTAKABLE.includes(name) || !z.safeParse(shape[name] as z.ZodType, undefined).success,
  );
  for (const [key, value] of unknown) {
    const name =
      findMeant(key, missing) ?? needed.find((one) => OTHER_NAMES[one]?.test(key.trim()));
    if (name && !(name in meant)) meant[name] = value;
    // Two for the same argument stay, so that the call is refused.
    else if (!REMARK.test(key) || typeof value !== 'string') meant[key] = value;
  }
  return meant;
}

/** Some models put all arguments into one, as in `{"arguments": {"path": "a.md"}}`. */
function unwrapped(input: Input, names: string[]): Input {
  const key = INPUT_KEYS.find((one) => one in input && !names.includes(one));
  const others = Object.keys(input).filter((one) => one !== key);
  if (!key || !others.every((one) => AROUND_ARGUMENTS.includes(one))) return input;
  const value = valueIn(input[key]) ?? input[key];
  return isRecord(value) ? value : input;
}

/** Tells which arguments there are if a call has others. */
function nameArguments(issue: z.core.$ZodRawIssue): string | undefined {
  if (issue.code !== 'unrecognized_keys' || !(issue.inst instanceof z.ZodObject)) return;
  const names = Object.keys(issue.inst.shape).join(', ') || 'none';
  return `There is no ${issue.keys.join(', ')}. There are: ${names}`;
}

/** What some models write before the names of their tools. */
const PREFIX = /^(?:functions?|tools?|default_api|api|repo_browser)[.:/]/i;
/** What some servers leave behind them, as in `read_file<|channel|>commentary` and `read_file:0`. */
const MARKS = /(?:<\|.*|:\d+)$/s;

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
