import { randomUUID } from 'node:crypto';
import { isRecord } from '#api/json.ts';
import { TOOLS } from '../tools/definitions.ts';
import { findMeant, INPUT_KEYS } from '../tools/slips-in-calls.ts';
import {
  matchAt,
  parseArguments,
  parseLooseJson,
  readEntries,
  readLooseJson,
} from '../tools/slips-in-json.ts';
import type { Tool } from '../tools/tool.ts';
import { type Answer, messageOf } from './model.ts';

const LONGEST_SENTENCE = 300;
/** Such as "Sure!", which isn't a sentence yet. */
const FIRST_WORD = /^\s*\w+[!.,]\s/;
const NEXT_SENTENCE = /[.!?…]["')*]*\s+\S|[。！？]\s*\S|\n\s*\S/;
const PROSE_END = /[\p{L}\p{N}.!?。！？]\s*$/u;
const LAST_WORD = /^\S{0,20}$/;

/**
 * Small models write their calls as text. This turns them into real ones if the answer holds nothing else,
 * except a sentence before them and a word after them. `isWordless` allows neither.
 */
export function readCallInText(answer: Answer, tools: Tools, isWordless = false): Answer {
  if (answer.calls.length > 0) return answer;
  // One family of models puts this into each of its tags.
  const text = answer.text.replace(/[|｜]DSML[|｜]/g, '');
  for (const start of possibleStarts(text, isWordless ? 0 : LONGEST_SENTENCE)) {
    const { calls: written, end } = readCalls(text, start, tools);
    if (written.length === 0) continue;
    const after = text.slice(end).trim();
    if (isWordless ? after : !LAST_WORD.test(after)) return answer;
    const calls = written.map((one) => ({ id: `call-${randomUUID()}`, ...one }));
    const before = text.slice(0, start).trim();
    return { ...answer, text: before, calls, message: messageOf(before, calls) };
  }
  return isWordless ? answer : { ...answer, isCallBroken: isBrokenCall(text, tools) };
}

/** Where calls may begin. What stands before them is at most a sentence. */
function possibleStarts(text: string, last: number): number[] {
  const starts: number[] = [];
  for (let at = 0; at <= last && at < text.length; at++) {
    const before = text.slice(0, at);
    if (NEXT_SENTENCE.test(before.replace(FIRST_WORD, ''))) break;
    const isWithinWord = /\w$/.test(before);
    // What stands within something else is a part of it.
    if (!isWithinWord && isBalanced(before) && /\S/.test(text[at] ?? '')) starts.push(at);
  }
  return starts;
}

function isBalanced(text: string): boolean {
  const count = (brackets: RegExp) => text.match(brackets)?.length ?? 0;
  return count(/[{[(]/g) === count(/[}\])]/g);
}

/** Returns a pattern for names such as `read_file`. It also finds `readFile`. */
const anyOf = (names: string[]) => names.map((one) => one.replaceAll('_', '[_-]?')).join('|');
const OWN_NAMES = anyOf(Object.keys(TOOLS).filter((name) => name.includes('_')));
/** A call as a line of a program. */
const CODE = `(?:await |print\\()?(?:(?:functions?|default_api)\\.)?(?:${OWN_NAMES})\\(`;
/** How calls begin that no service has recognised, on a line of their own. */
const MARKED = [
  '<tool_call|<function[=_]|<invoke |<tool name=',
  '<[|｜](?:tool|python_tag|start_action|action_start)',
  '\\[TOOL_CALLS\\]|functools\\[|```tool_c',
  `<(?:${OWN_NAMES})>`,
  `\\**Action\\**:\\**\\s*(?:${OWN_NAMES})`,
].join('|');
const MARKED_CALL = new RegExp(`^[^\\S\\n]*(?:${MARKED})`, 'im');
const BEGUN_CALL = new RegExp(
  `^[^\\S\\n]*(?:${MARKED}|(?:\`\`\`\\w*\\s*)?(?:\\{\\s*"(?:name|tool)"|${CODE}))`,
  'im',
);
const LAST_LINE = new RegExp(`(?:^|\\n)[^\\S\\n]*${CODE}[^\\n]*\\)[\\s\`;]*$`, 'i');
/** An answer that begins with the name of a tool and its argument is a call in whatever form. */
const ODD_CALL = new RegExp(
  `^\\W*(?:\\w+\\W+){0,2}(?:${OWN_NAMES})(?:[^\\w(]+\\w+){0,2}?[^\\w(]+(?:path|command|pattern|query|url)["'>]*\\s*[:=>]`,
  'i',
);

const QUOTED = /"[^"]*"|'[^'\n]*'/g;
/** What only an example has for an argument, as in `read_file(path)` and `{"arguments": {...}}`. */
const PLACEHOLDER = /[({:=,]\s*(?:\.{3}|…|<|[a-z_]\w*\s*[,)}])/i;

/** Whether a part of the text seems to be a call, complete or not. */
export function holdsCall(text: string, tools: object): boolean {
  if ([MARKED_CALL, LAST_LINE, ODD_CALL].some((form) => form.test(text))) return true;
  const names = Object.keys({ ...TOOLS, ...tools }).filter((name) => name !== 'click');
  const named = (some: string[]) =>
    `["'](?:${NAME_KEYS.join('|')})["']\\s*:\\s*["'](?:\\w+\\.)?(?:${anyOf(some)})["']\\s*`;
  // What defines a tool describes it before its arguments, or names their types.
  const inputs = `,\\s*["'](?:${INPUT_KEYS.join('|')})["']\\s*:(?!\\s*\\{\\s*["'](?:type|properties)["'])`;
  // Without arguments, a single word may be anything, as in {"action": "click"}.
  const alone = named(names.filter((name) => name.includes('_')));
  // Statistics of web pages have events with this name.
  const click = `${named(['click'])}${inputs}\\s*\\{\\s*["']ref["']`;
  return new RegExp(`${named(names)}${inputs}|${alone}\\}|${click}`, 'i').test(text);
}

/** Returns the call with which thoughts end, if it is marked as one. */
export function callAtEnd(thoughts: string, tools: Tools): string {
  for (const { index } of thoughts.matchAll(new RegExp(MARKED_CALL, 'gim'))) {
    const { calls, end } = readCalls(thoughts, index, tools);
    if (calls.length > 0 && !thoughts.slice(end).trim()) return thoughts.slice(index);
  }
  return '';
}

/**
 * Whether the text holds a call that isn't a quotation. `isQuoted` is given each as it is written, and as it is
 * read: nothing if it is incomplete.
 */
export function holdsOwnCall(
  text: string,
  tools: Tools,
  isQuoted: (written: string, calls: Written[]) => boolean,
): boolean {
  let rest = '';
  let at = 0;
  for (const { 0: begun, index } of text.matchAll(ANY_CALL)) {
    if (index < at) continue;
    const { calls, end } = readCalls(text, index, tools);
    const isRead = calls.length > 0;
    const line = begun + (matchAt(REST_OF_LINE, text, index + begun.length)?.[0] ?? '');
    const written = isRead ? text.slice(index, end) : line;
    const isOwn = !isQuoted(written, calls);
    if (isOwn && isRead) return true;
    rest += text.slice(at, isOwn ? end : index);
    at = isOwn ? end : index + written.length;
  }
  return holdsCall(rest + text.slice(at), tools);
}

/** Whether the text is meant as calls and nothing else, and can't be read. */
function isBrokenCall(text: string, tools: Tools): boolean {
  const start = text.search(BEGUN_CALL);
  const isCall = start >= 0 && !NEXT_SENTENCE.test(text.slice(0, start).replace(FIRST_WORD, ''));
  if (!isCall || !holdsCall(text, tools)) return false;
  if (!isBalanced(text)) return true;
  const isExample = PLACEHOLDER.test(text.slice(start).replace(QUOTED, '""'));
  return !isExample && !PROSE_END.test(text);
}

/** Returns what the user may read of an answer that the model is still writing. */
export function withoutBegunCall(text: string): string {
  const start = text.search(BEGUN_CALL);
  return start < 0 ? text : text.slice(0, start).trimEnd();
}

export type Tools = Record<string, Pick<Tool, 'schema'>>;
type Input = Record<string, unknown>;

interface Written {
  name: string;
  input: Input;
}

/** What models write around their calls and between them, apart from space. */
const MARKS = [
  '[,;)\\]]',
  '\\[(?=\\s*\\w+\\()',
  '```\\w*',
  '</?(?:\\w+:)?\\w*(?:tool|function)\\w*>',
  '</invoke>',
  '<[|｜][^<>\\s]{1,50}[|｜]>',
  '\\[(?:TOOL_CALLS|ARGS)\\]',
  'functools(?=\\[)',
  '\\**Action(?: Input)?\\**:\\**',
  'call:',
  'print\\(|await ',
  '(?:commentary )?to=',
  '(?:json|function)(?=<)',
];
const AROUND = new RegExp(`(?:\\s|${MARKS.join('|')})*`, 'iy');
/** Marks that only stand before calls. A block of code may hold anything. */
const ANNOUNCING = /[<[:=]/;
const TAGGED_NAME = /<(?:function|invoke|tool|tool_call)(?:=|\s+name=)["']?([\w.-]+)["']?\s*>/iy;
const PLAIN_NAME = /([a-z][\w.-]*)(?::\d+)?/iy;
const PARAMETERS = [
  /\s*<param(?:eter)?(?:=|\s+name=)["']?([\w-]+)["']?[^<>]*>(.*?)<\/param(?:eter)?>/isy,
  /\s*<arg_key>([^<]*)<\/arg_key>\s*<arg_value>(.*?)<\/arg_value>/isy,
];
/** The name of a tool as a tag, with a tag for each argument in it. */
const ELEMENT = /<([a-z]+(?:_[a-z]+)+)>/iy;
const ELEMENT_PARAMETERS = [/\s*<(\w+)>(.*?)<\/\1>/isy];
const INPUT_LINE = /\s*\**Action Input\**:\**[^\S\n]*["']?([^\s{"'<][^\n"']*)["']?/iy;

/** In which calls may be wrapped. */
const WRAPPERS = ['tool_calls', 'tool_call', 'function_call', 'function'];
const NAME_KEYS = ['name', 'tool', 'tool_name', 'function', 'action'];
/** More of it would tell no more. */
const REST_OF_LINE = /.{0,500}/y;
/** How calls begin, wherever they stand. */
const ANY_CALL = new RegExp(
  `${MARKED}|\\{\\s*["'](?:${[...WRAPPERS, ...NAME_KEYS, ...INPUT_KEYS].join('|')})["']|${CODE}`,
  'gi',
);
/** What is written like a call, with such a name, is one even if there is no such tool. */
const LIKE_TOOL = /[a-z\d][_.-][a-z]|[a-z][A-Z]/;

/**
 * Reads one call after the other, in any of the forms that models are trained on, and returns where the
 * text goes on.
 */
function readCalls(text: string, start: number, tools: Tools) {
  const calls: Written[] = [];
  for (let at = start; ; ) {
    const begin = skipMarks(text, at);
    const isMarked = ANNOUNCING.test(text.slice(at, begin));
    const read =
      readJson(text, begin, tools) ??
      readElement(text, begin, tools) ??
      readNamed(text, begin, tools, isMarked);
    if (!read) return { calls, end: begin };
    calls.push(...read.calls);
    at = read.end;
  }
}

function skipMarks(text: string, at: number): number {
  return at + (matchAt(AROUND, text, at)?.[0].length ?? 0);
}

/** Reads calls that are objects, or a list of them. */
function readJson(text: string, at: number, tools: Tools) {
  const read = /[{[]/.test(text[at] ?? '') ? readLooseJson(text, at) : null;
  const calls = read && callsIn(read.value, tools);
  return calls && { calls, end: read.end };
}

function callsIn(value: unknown, tools: Tools): Written[] | null {
  if (Array.isArray(value)) {
    const calls = value.map((one) => callsIn(one, tools));
    return calls.length > 0 && !calls.includes(null) ? calls.flatMap((one) => one ?? []) : null;
  }
  if (!isRecord(value)) return null;
  const wrapper = WRAPPERS.find((key) => typeof value[key] === 'object');
  if (wrapper) return callsIn(value[wrapper], tools);
  const nameKey = NAME_KEYS.find((key) => typeof value[key] === 'string');
  if (!nameKey || 'description' in value) return null;
  const { [nameKey]: name, id: _id, type: _type, ...rest } = value;
  const inputKey = INPUT_KEYS.find((key) => key in rest);
  const given = inputKey ? rest[inputKey] : rest;
  const input = typeof given === 'string' ? parseArguments(given || '{}') : (given ?? {});
  const isCall = isKnown(String(name), tools) || (inputKey && LIKE_TOOL.test(String(name)));
  // Arguments with `properties` define a tool.
  if (!isCall || !isRecord(input) || isRecord(input.properties)) return null;
  return [{ name: String(name), input }];
}

function readElement(text: string, at: number, tools: Tools) {
  const [tag = '', name = ''] = matchAt(ELEMENT, text, at) ?? [];
  if (!tag || !isKnown(name, tools)) return null;
  const { input, end } = readParameters(text, at + tag.length, ELEMENT_PARAMETERS);
  const close = skipMarks(text, end);
  if (!text.startsWith(`</${name}>`, close)) return null;
  const calls = [{ name, input: asWanted(input, schemaOf(name, tools)) }];
  return { calls, end: close + name.length + '</>'.length };
}

/** Reads a call whose name stands before its arguments. `isMarked` is whether something announces it. */
function readNamed(text: string, at: number, tools: Tools, isMarked: boolean) {
  const tagged = matchAt(TAGGED_NAME, text, at);
  const [written = '', name = ''] = tagged ?? matchAt(PLAIN_NAME, text, at) ?? [];
  const end = at + written.length;
  const begin = skipMarks(text, end);
  const isPython = text[begin] === '(';
  const isCall = isKnown(name, tools) || tagged || (isMarked && !isPython && LIKE_TOOL.test(name));
  if (!isCall) return null;
  const call = (given: unknown, after: number) => {
    const input = asWanted(given as Input, schemaOf(name, tools));
    return { calls: [{ name, input }], end: after };
  };
  if (isPython || text[begin] === '{') {
    const read = readEntries(text, begin);
    return read && call(inJavaScript(read.value) ?? read.value, read.end);
  }
  const line = matchAt(INPUT_LINE, text, end);
  if (line) return call({ 0: line[1] }, end + line[0].length);
  const tags = readParameters(text, end);
  if (tags.end > end) return call(tags.input, tags.end);
  const isAlone = begin === text.length || text[begin] === '<';
  return (tagged || isMarked) && isAlone ? call({}, begin) : null;
}

/** Returns the arguments if all of them stand in one object, as in `readFile({ path: 'a.md' })`. */
function inJavaScript(given: unknown): Input | undefined {
  const [first, ...others] = Object.entries(Object(given));
  return first?.[0] === '0' && others.length === 0 && isRecord(first[1]) ? first[1] : undefined;
}

function schemaOf(name: string, tools: Tools): Tool['schema'] {
  return tools[findMeant(name, Object.keys(tools)) ?? '']?.schema ?? {};
}

function readParameters(text: string, start: number, forms = PARAMETERS) {
  const input: Input = {};
  for (let end = start; ; ) {
    const found = forms.map((form) => matchAt(form, text, end)).find(Boolean);
    if (!found) return { input, end };
    const [written, name = '', value = ''] = found;
    input[name.trim()] = value.replace(/^\n|\n$/g, '');
    end += written.length;
  }
}

/** Arguments without a name are those that the tool has in this place. In tags, all of them are text. */
function asWanted(input: Input, { properties = {} }: Tool['schema']): Input {
  const entries = Object.entries(input).map(([key, value]) => {
    const name = Object.keys(properties)[/^\d+$/.test(key) ? Number(key) : -1] ?? key;
    const { type = 'string' } = Object(properties[name]);
    const isText = typeof value !== 'string' || type === 'string';
    return [name, isText ? value : (parseLooseJson(value) ?? value)];
  });
  return Object.fromEntries(entries);
}

/** The coordinator of a team may want to call what only its agents have. */
function isKnown(name: string, tools: Tools): boolean {
  return findMeant(name, Object.keys({ ...TOOLS, ...tools })) !== undefined;
}
