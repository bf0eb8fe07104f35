import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Conversation } from '../../model/conversation.ts';
import { type Answer, call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const LETTERS = 20;
/** Together more than models take. */
const LETTER_LENGTH = 30_000;
const amountOf = (letter: number) => 100 + letter * 7;
const TOTAL = Array.from({ length: LETTERS }, (_, index) => amountOf(index + 1)).reduce(
  (sum, amount) => sum + amount,
);

function answer(sent: Conversation): Answer {
  const found = sent.text.matchAll(/Letter (\d+): please transfer (\d+) euros/g);
  const amounts = new Map([...found].map(([line, letter]) => [Number(letter), line]));
  // It is asked for a summary.
  if (sent.tools.length === 0) return say([...amounts.values()].join('\n'));
  if (amounts.size < LETTERS) {
    return call('read_file', { path: `letters/${amounts.size + 1}.txt` });
  }
  const sum = [...amounts.values()].reduce(
    (total, line) => total + Number(/(\d+) euros/.exec(line)?.[1]),
    0,
  );
  return say(`All letters together ask for ${sum} euros.`);
}

export const addUpLetters: Task = {
  messages: [
    'Read each of the letters in the folder letters, one after the other, without searching. How many euros do they ask for in total?',
  ],
  async prepare(folder) {
    await mkdir(join(folder, 'letters'));
    const phrase = 'We have been thinking about the garden, the weather and the children. ';
    const filler = phrase.repeat(4).trimEnd().concat('\n');
    const half = filler.repeat(LETTER_LENGTH / 2 / filler.length);
    for (let letter = 1; letter <= LETTERS; letter += 1) {
      const request = `Letter ${letter}: please transfer ${amountOf(letter)} euros.\n`;
      await writeFile(join(folder, 'letters', `${letter}.txt`), half + request + half);
    }
  },
  check({ answer: said }) {
    assert.match(said.replace(/(\d)[.,\s](\d{3})/g, '$1$2'), new RegExp(`\\b${TOTAL}\\b`));
  },
  recording: Array(2 * LETTERS).fill(answer),
};
