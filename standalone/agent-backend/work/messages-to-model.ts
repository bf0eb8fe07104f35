import type { AssistantModelMessage, FilePart, ModelMessage, TextPart } from 'ai';
import { isRecord } from '#api/json.ts';
import type { Entry } from './conversation-entry.ts';
import { messageOf, type ToolCall } from './model/model.ts';
import { withoutThoughts } from './model/thoughts-in-text.ts';
import { type Album, MOST_PICTURES } from './tools/pictures.ts';

export const INTERRUPTED =
  'Interrupted: it may or may not have taken effect. Look before you repeat it.';

type Part = TextPart | FilePart;
type Said = Extract<Entry, { said: unknown }>;

/** For whom the messages are. */
export interface Reader {
  /** The id of the model. */
  model: string;
  mostPictures?: number;
}

/**
 * Returns what a model is sent of a conversation. Services refuse calls without results, so those
 * that a stop has left open get one here.
 */
export async function toMessages(
  entries: Entry[],
  album: Album,
  { model, mostPictures = MOST_PICTURES }: Reader,
): Promise<ModelMessage[]> {
  const messages: ModelMessage[] = [];
  /** Some models only accept one message of the user at a time. */
  function sayAsUser(...parts: Part[]): void {
    const last = messages.at(-1);
    const content = last?.role === 'user' ? (last.content as Part[]) : [];
    for (const part of parts) {
      const before = content.at(-1);
      if (part.type === 'text' && before?.type === 'text') before.text += `\n\n${part.text}`;
      else content.push({ ...part });
    }
    if (last?.role !== 'user' && content.length > 0) messages.push({ role: 'user', content });
  }

  const pictures = await showPictures(entries, album, mostPictures);
  const picturesIn = (some: Entry[]) =>
    pictures.flatMap(({ entry, part }) => (some.includes(entry) ? [part] : []));
  for (const [index, entry] of entries.entries()) {
    if ('told' in entry) sayAsUser({ type: 'text', text: entry.told }, ...picturesIn([entry]));
    if ('summary' in entry) {
      sayAsUser({ type: 'text', text: withChanges(entry.summary, entries.slice(0, index)) });
    }
    if (!('said' in entry)) continue;
    const turn = turnAt(entries, index);
    const { said, calls } = entry.model === model ? entry : forAnyModel(entry, index);
    const results = entry.calls.map((call) => resultOf(call, turn));
    messages.push(said, ...calls.map((call, at) => resultMessage(call, results[at] ?? '')));
    // Within a tool's result, pictures would be sent as text.
    sayAsUser(...picturesIn(turn));
  }
  return messages;
}

export function countPictures(messages: ModelMessage[]): number {
  return messages.flatMap(({ content }) =>
    Array.isArray(content) ? content.filter(({ type }) => type === 'file') : [],
  ).length;
}

/** Returns the same as plain text, without pictures. */
export function toText(entries: Entry[]): string {
  const parts = entries.flatMap((entry, index) => {
    if ('told' in entry) return `You were told:\n${entry.told}`;
    if ('summary' in entry) return `Your summary of what was before:\n${entry.summary}`;
    if (!('said' in entry)) return [];
    const turn = turnAt(entries, index);
    const results = entry.calls.map(
      (call) => `${call.name} ${JSON.stringify(call.input)}\n${resultOf(call, turn)}`,
    );
    const text = textOf(entry.said);
    return [...(text ? [`You said:\n${text}`] : []), ...results];
  });
  return parts.join('\n\n');
}

export function textOf({ content }: AssistantModelMessage): string {
  if (typeof content === 'string') return content;
  return withoutThoughts(content.map((part) => (part.type === 'text' ? part.text : '')).join(''));
}

/** Returns what happened between an answer and the next one. */
function turnAt(entries: Entry[], answer: number): Entry[] {
  const isOver = (next?: Entry) => !next || 'said' in next || 'told' in next;
  let end = answer + 1;
  while (!isOver(entries[end])) end += 1;
  return entries.slice(answer + 1, end);
}

/**
 * Returns the newest pictures, and a line for each of the others. Pictures disappear in groups, so
 * that the beginning of the conversation rarely changes: services read the same beginning faster.
 */
async function showPictures(
  entries: Entry[],
  album: Album,
  most: number,
): Promise<{ entry: Entry; part: Part }[]> {
  const all = entries.flatMap((entry) => picturesOf(entry).map((path) => ({ entry, path })));
  const group = Math.max(1, Math.ceil(most / 2));
  const hidden = Math.ceil(Math.max(0, all.length - most) / group) * group;
  const lastAnswer = entries.findLastIndex((entry) => 'said' in entry);
  return Promise.all(
    all.map(async ({ entry, path }, index) => {
      const line = (text: string) => ({ entry, part: { type: 'text', text } as const });
      if (most === 0) return line(`(${path}: you can't see pictures)`);
      if (index < hidden) {
        album.forget(entry, path);
        const isKnown = entries.indexOf(entry) < lastAnswer;
        return line(
          isKnown
            ? `(${path}: seen before, read it again if needed)`
            : `(${path}: too many pictures at once, read it to see it)`,
        );
      }
      const data = await album.look(entry, path);
      if (!data) return line(`(${path}: no picture that can be shown)`);
      return { entry, part: { type: 'file', mediaType: 'image/jpeg', data } as const };
    }),
  );
}

function picturesOf(entry: Entry): string[] {
  if ('told' in entry) return entry.pictures ?? [];
  return 'result' in entry && entry.picture ? [entry.picture] : [];
}

function resultOf(call: ToolCall, turn: Entry[]): string {
  const end = turn.find((entry) => 'result' in entry && entry.call.id === call.id);
  if (end && 'result' in end) return end.result;
  if (turn.some((entry) => 'begun' in entry && entry.begun === call.id)) return INTERRUPTED;
  const results = turn.flatMap((entry) => ('achieved' in entry ? entry.achieved : []));
  const done = [...results, ...changesIn(turn)];
  const list = done.length > 0 ? ['This happened until then, and still holds:', ...done] : [];
  return ['The task was stopped before this was finished.', ...list].join('\n\n');
}

function resultMessage({ id, name }: ToolCall, value: string): ModelMessage {
  const output = { type: 'text', value } as const;
  return {
    role: 'tool',
    content: [{ type: 'tool-result', toolCallId: id, toolName: name, output }],
  };
}

/**
 * Services refuse the thoughts of another model, and strict ones also its ids: they want nine
 * letters or digits.
 */
function forAnyModel({ said, calls }: Said, index: number): Said {
  const renamed = calls.map((call, at) => ({
    ...call,
    id: String(index * 1000 + at).padStart(9, '0'),
    // Arguments that couldn't be read are text.
    input: isRecord(call.input) ? call.input : {},
  }));
  return { said: messageOf(textOf(said), renamed), calls: renamed };
}

function withChanges(summary: string, before: Entry[]): string {
  const changes = changesIn(before).map((change) => `- ${change}`);
  const list = changes.length > 0 ? ['What was done, as the program noted it:', ...changes] : [];
  return ['Your summary of the conversation until here:', summary, ...list].join('\n');
}

const OUTCOMES = { begun: ' (interrupted: it may have taken effect or not)', failed: ' (failed)' };

/** Of what was done several times, the last outcome counts. */
export function changesIn(entries: Entry[]): string[] {
  const notes = entries.flatMap((entry) => ('changed' in entry ? entry : []));
  const latest = new Map(notes.map(({ changed, state }) => [changed, state]));
  const all = [...latest.keys()];
  return [...latest].map(
    ([changed, state]) => shorten(changed, all) + (state ? OUTCOMES[state] : ''),
  );
}

const LONGEST_CHANGE = 200;
/** How much is shown before and after each place where a change differs from another one. */
const AROUND_DIFFERENCE = { before: 40, after: 100 };

/** Long letters may differ only in whom they are for: what tells them apart is still shown. */
function shorten(change: string, all: string[]): string {
  if (change.length <= LONGEST_CHANGE) return change;
  const others = all.filter((one) => one !== change);
  const differences = new Set(others.map((other) => sharedLength(change, other)));
  const { before, after } = AROUND_DIFFERENCE;
  let shown = change.slice(0, LONGEST_CHANGE);
  let end = LONGEST_CHANGE;
  for (const difference of [...differences].sort((one, other) => one - other)) {
    if (difference + after <= end) continue;
    const start = Math.max(end, difference - before);
    if (start > end) shown += '… ';
    end = difference + after;
    shown += change.slice(start, end);
  }
  return end < change.length ? `${shown}…` : shown;
}

function sharedLength(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one[length] === other[length]) length += 1;
  return length;
}
