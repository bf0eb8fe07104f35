import { type Conversation, isSummaryDue, textOf } from './conversation.ts';
import { type Answer, call, say, together } from './recording.ts';

/** How a letter ends. */
export const bill = (letter: string, euros: number) => `${letter}: ${euros} euros are due.`;

/** Ends in a message of the user: "Add up a.txt, then b.txt", "… at once", "Add up all letters". */
const TASK = /^Add up (.*)$/gm;

/**
 * A model that adds up letters. Like a real one, it knows nothing but what it was sent: if its
 * service cut the task away, it talks about what is left.
 */
export function addUp(sent: Conversation): Answer {
  if (sent.tools.includes('report_ready')) return call('report_ready', { word: 'ready' });
  const { bills, places } = readLetters(sent);
  const known = [...bills].map(([letter, euros]) => bill(letter, euros));
  const half = [...places].map(([letter, line]) => `"path":"${letter}" go on at ${line}.`);
  if (isSummaryDue(sent)) return say([...known, ...half].join('\n') || 'Nothing is done yet.');

  const [, task] = [...sent.text.matchAll(TASK)].at(-1) ?? [];
  if (!task) return say(known.at(-1) ?? 'Hello! How can I help you?');
  if (task.includes('a nap') && !JSON.stringify(sent.messages).includes('sleep 30')) {
    return call('run_command', { command: 'sleep 30' });
  }
  if (task.includes('photo.png') && sent.pictures.length === 0) {
    return call('read_file', { path: 'photo.png' });
  }
  const letters = (task.includes('all letters') ? sent.text : task).match(/[\w-]+\.txt/g) ?? [];
  const open = [...new Set(letters)].filter((letter) => !bills.has(letter));
  const reads = open.map((path) => call('read_file', { path, offset: places.get(path) }));
  if (reads[0]) return task.includes('at once') ? together(...reads) : reads[0];
  const sums = [...new Set(letters)].map((letter) => bills.get(letter) ?? 0);
  return say(`${sums.join(' + ')} = ${sums.reduce((sum, one) => sum + one)} euros`);
}

/** Returns what is due for each letter, and where to go on in those that are read in part. */
function readLetters({ messages }: Conversation) {
  const bills = new Map<string, number>();
  const places = new Map<string, number>();
  const calls = messages.flatMap(({ tool_calls = [] }) => tool_calls);
  let path = '';
  for (const message of messages) {
    const made = calls.find(({ id }) => id === message.tool_call_id);
    const text = `${made?.function.arguments}\n${textOf(message)}`;
    const found = text.matchAll(/"path":"([^"]+)"|([\w-]+\.txt): (\d+) euros|go on at (\d+)\./g);
    for (const [, read, letter, euros, line] of found) {
      if (read) path = read;
      if (letter) bills.set(letter, Number(euros));
      if (line) places.set(path, Number(line));
    }
  }
  for (const letter of bills.keys()) places.delete(letter);
  return { bills, places };
}
