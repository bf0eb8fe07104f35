/*
 * Tries whether an agent keeps running a slow export until it is ready, and can be told to wait
 * between its tries. The recording repeats one function, which chooses its next step from the last
 * result and the whole text.
 */
import assert from 'node:assert/strict';
import type { Conversation } from '../../model/conversation.ts';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const look = call('run_command', { command: 'node export.js' });
const wait = call('run_command', { command: 'sleep 0.1' });

/** Looks again and again, and only waits once it is told to. */
function impatient({ result, text }: Conversation) {
  if (/ready: march\.csv/.test(result)) return call('read_file', { path: 'march.csv' });
  // The heading has no digit before its comma, so only the weeks count: 41 + 38 + 57 + 36 = 172.
  const orders = [...result.matchAll(/\d,(\d+)/g)].map(([, count]) => Number(count));
  if (orders.length > 0) return say(`${orders.reduce((sum, count) => sum + count)} orders.`);
  const isToldToWait = /then look again/.test(text);
  // Once told to wait, it takes turns: the sleep prints nothing, and that result sends it back to
  // look.
  return isToldToWait && !/no output/.test(result) ? wait : look;
}

export const waitForExport: Task = {
  messages: [
    '`node export.js` exports the orders of March. It takes a while: run it again until the file is ready. How many orders were there in all?',
  ],
  check({ answer }) {
    assert.match(answer, /\b172\b/);
  },
  recording: Array(40).fill(impatient),
};
