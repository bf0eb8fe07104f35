/*
 * Trial task that compares a list of tenants with an account statement, in two file formats. The
 * recording reads both at once and answers only after it has found the lines that decide the
 * matter.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const checkRents: Task = {
  messages: [
    'Who still owes us the rent for March, and to which account does it go? tenants.docx has our tenants, account.pdf what came in. Name only those who owe it.',
  ],
  check({ answer }) {
    assert.match(answer, /Ben Hill/);
    // Even a remark that somebody else has paid fails.
    assert.doesNotMatch(answer, /Ada|Cem|Dora|Emil|Fay/);
    assert.match(answer, /4400 ?1187/);
  },
  recording: [
    together(
      call('read_file', { path: 'tenants.docx' }),
      call('read_file', { path: 'account.pdf' }),
    ),
    (sent) => {
      // The same 640.00 is here after one tab and in the next line after two, so the empty cell
      // must survive for the columns to differ.
      sent.find(/Ben Hill, rent: returned, account closed\t640\.00$/m);
      sent.find(/Ben Hill, rent\t\t640\.00$/m);
      sent.find(/Emil Varga\t590\.00\t\t28 February 2026/);
      return say(`Ben Hill owes it. ${sent.find(/Rents go to account .*/)}`);
    },
  ],
};
