import { type Conversation, isSummaryDue, textOf } from './conversation.ts';
import { type Answer, call, say, together } from './recording.ts';

/** How a letter ends. */
export const bill = (letter: string, euros: number) => `${letter}: ${euros} euros are due.`;

/** As in "Add up a.txt, then b.txt", "Add up a.txt and b.txt at once", "Add up all letters". */
const TASK = /^Add up (.*)$/gm;

/**
 * A model that adds up letters. Like a real one, it knows nothing but what it was sent: if its
 * service cut the task away, it talks about what is left.
 */
export function addUp(sent: Conversation): Answer {
  if (sent.tools.includes('report_ready')) return call('report_ready', { word: 'ready' });
  const { bills, rests } = readLetters(sent);
  const known = [...bills].map(([letter, euros]) => bill(letter, euros));
  const half = [...rests].map(
    ([letter, { path, offset, column }]) =>
      `"path":"${letter}": path ${path}, offset ${offset}, column ${column}`,
  );
  if (isSummaryDue(sent)) return say([...known, ...half].join('\n') || 'Nothing is done yet.');

  const [, task] = [...sent.text.matchAll(TASK)].at(-1) ?? [];
  if (!task) return say(known.at(-1) ?? 'Hello! How can I help you?');
  if (task.includes('a nap') && !JSON.stringify(sent.messages).includes('sleep 30')) {
    return call('run_command', { command: 'sleep 30' });
  }
  if (task.includes('photo.png') && sent.pictures.length === 0) {
    return call('read_file', { path: 'photo.png' });
  }
  const named = task.match(/[\w-]+\.txt/g);
  // The agent is told which files there are, each on a line of its own.
  const letters = [...new Set(named ?? sent.text.match(/^[\w-]+\.txt$/gm))];
  const open = letters.filter((letter) => !bills.has(letter));
  const reads = open.map((path) => call('read_file', { path, ...rests.get(path) }));
  if (reads[0]) return task.includes('at once') ? together(...reads) : reads[0];
  const sums = letters.map((letter) => bills.get(letter) ?? 0);
  return say(`${sums.join(' + ')} = ${sums.reduce((sum, one) => sum + one, 0)} euros`);
}

/** How results of tools end that show only a part, and how a letter's sum and a call look. */
const MARKS =
  /"path":"([^"]+)"|([\w-]+\.txt): (\d+) euros|go on at (\d+)|path (\S+), offset (\d+), column (\d+)/g;

/** Returns what is due for each letter, and where to read on in those that were shown in part. */
function readLetters({ messages }: Conversation) {
  const bills = new Map<string, number>();
  const rests = new Map<string, { path: string; offset: number; column: number }>();
  /** The rest of a letter may be in a file of its own. */
  const letters = new Map<string, string>();
  const calls = messages.flatMap(({ tool_calls = [] }) => tool_calls);
  let path = '';
  for (const message of messages) {
    const made = calls.find(({ id }) => id === message.tool_call_id);
    const text = `${made?.function.arguments}\n${textOf(message)}`;
    for (const [, read, billed, euros, line, rest, offset, column] of text.matchAll(MARKS)) {
      if (read) path = read;
      if (billed) bills.set(billed, Number(euros));
      const letter = letters.get(path) ?? path;
      if (line) rests.set(letter, { path, offset: Number(line), column: 1 });
      if (!rest) continue;
      letters.set(rest, letter);
      rests.set(letter, { path: rest, offset: Number(offset), column: Number(column) });
    }
  }
  for (const letter of bills.keys()) rests.delete(letter);
  return { bills, rests };
}
