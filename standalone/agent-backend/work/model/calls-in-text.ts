import { randomUUID } from 'node:crypto';
import { TOOLS } from '../tools/definitions.ts';
import { INPUT_KEYS } from '../tools/meant-name.ts';
import { NAME_KEYS, readCalls, type Tools } from './call-forms.ts';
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
