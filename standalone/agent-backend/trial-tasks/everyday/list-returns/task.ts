/*
 * Trial task with a text too long for the context, in which three of 9000 rows matter. One
 * function plays every step and keeps no state: it works out from the conversation what has been
 * found and where to go on. So it also works after a summary has replaced the earlier pages.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Conversation } from '../../model/conversation.ts';
import { type Answer, call, refused, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const ROWS = 9000;
/** Here, nearly every character is a token. */
const CONTEXT = 128_000;
const RETURNS = new Map([
  [700, '札幌店'],
  [4100, '那覇店'],
  [8800, '京都店'],
]);

function answer(sent: Conversation): Answer {
  if (sent.text.length > CONTEXT) return refused(400, 'コンテキストの上限を超えています');
  // A set, since a summary and a page may both have the same return.
  const returns = new Set(sent.text.match(/.{2}店、返品/g));
  // The furthest offset wins, as older hints stay in the conversation. With none, it starts at row
  // 1.
  const next = Math.max(
    1,
    ...[...sent.text.matchAll(/go on at (\d+)/g)].map(([, at]) => Number(at)),
  );
  // It is asked for a summary.
  if (sent.tools.length === 0) return say([...returns, `go on at ${next}`].join('\n'));
  // Rows are shown with their number and a tab, so this is the last one.
  const isAtEnd = sent.text.includes(`\n${ROWS}\t`);
  return isAtEnd
    ? say([...returns].join('\n'))
    : call('read_file', { path: '売上.txt', offset: next });
}

export const listReturns: Task = {
  messages: ['売上.txt を最初から最後まで読んでください。返品があったのはどの店ですか？'],
  async prepare(folder) {
    const rows = Array.from({ length: ROWS }, (_, index) => {
      const shop = RETURNS.get(index + 1);
      return shop ? `${shop}、返品` : '東京店、りんごとみかんの詰め合わせを販売、代金は受領済み';
    });
    await writeFile(join(folder, '売上.txt'), rows.join('\n'));
  },
  check({ answer: said }) {
    // Two characters are enough, so 札幌 passes without 店.
    for (const shop of RETURNS.values()) assert.match(said, new RegExp(shop.slice(0, 2)));
  },
  recording: Array(20).fill(answer),
};
