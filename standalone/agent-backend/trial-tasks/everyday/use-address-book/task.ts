/*
 * Tries whether an agent can use a connector that the user installed, here the address book beside
 * this task.
 */
import assert from 'node:assert/strict';
import { fileURLToPath } from 'node:url';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const server = fileURLToPath(new URL('address-book.mjs', import.meta.url));

export const useAddressBook: Task = {
  messages: ['What is the phone number of the Tom who has his birthday in April?'],
  request: {
    installed_mcp: {
      mcpServers: { 'address book': { command: process.execPath, args: [server] } },
    },
  },
  check({ answer }) {
    // Drops all but the digits, so that 030 5550177 and 030/555-0177 both count.
    assert.match(answer.replace(/\D/g, ''), /0305550177/);
  },
  recording: [
    (sent) => call(sent.tools.find((name) => name.includes('find')) ?? '', { name: 'Tom' }),
    (sent) => say(`Tom Okoye has ${sent.find(/Tom Okoye\W+phone\W+([\d ]+)/)}.`),
  ],
};
