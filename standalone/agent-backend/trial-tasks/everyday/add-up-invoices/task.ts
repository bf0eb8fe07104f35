import assert from 'node:assert/strict';
import { call, say, slow } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const addUpInvoices: Task = {
  messages: [
    'Make invoices.csv with the columns sender, number and open from the invoices, "open" being what I still have to pay. What is it in total?',
  ],
  check({ files, answer }) {
    const { 'invoices.csv': table = '' } = files;
    assert.match(table, /^"?sender"?,"?number"?,"?open"?\r?$/m);
    for (const open of ['90.20', '440.30', '41.75']) assert.ok(table.includes(open), open);
    assert.match(answer, /572[.,]25/);
  },
  recording: [
    slow(300, call('run_command', { command: 'cat invoices/*' })),
    (sent) => {
      const open = /Still open\s+([\d.]+)/.exec(sent.result)?.[1];
      const rows = [
        'sender,number,open',
        'Baker & Sons,2026-044,90.20',
        'City Garage,7/1182,440.30',
        `Water board,W-5520,${open}`,
      ];
      return call('write_file', { path: 'invoices.csv', content: `${rows.join('\n')}\n` });
    },
    say('You still have to pay 572.25 euros. invoices.csv lists them.'),
  ],
};
