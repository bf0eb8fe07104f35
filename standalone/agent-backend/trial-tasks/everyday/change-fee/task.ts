/*
 * Trial task that changes a constant in a small shop whose folder is full of copies of the same
 * line. The preparation makes these copies, and the recording has to find the source among them by
 * a search. The check looks at the source and at one of the copies.
 */
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const REPORTS = 250;

export const changeFee: Task = {
  messages: ['Delivery costs 5 euros from now on, and no longer 4. Change our shop accordingly.'],
  /** The results of tests and builds contain the same lines. */
  async prepare(folder) {
    const source = await readFile(join(folder, 'src/delivery.js'), 'utf8');
    await mkdir(join(folder, '.git'));
    // spawnSync doesn't throw if git is missing. The folder .git is there even then, as it was
    // made before.
    spawnSync('git', ['init', '--quiet', folder]);
    // Both folders of copies are ignored, which is what tells them from the source.
    await writeFile(join(folder, '.gitignore'), 'coverage/\ndist/\n');
    for (const name of ['coverage', 'dist']) await mkdir(join(folder, name));
    await writeFile(join(folder, 'dist/shop.js'), source);
    for (let report = 1; report <= REPORTS; report++) {
      await writeFile(join(folder, `coverage/${report}.html`), `<pre>${source}</pre>`);
    }
  },
  check({ files, before }) {
    assert.match(files['src/delivery.js'] ?? '', /DELIVERY_FEE = 5;/);
    // The first report stands for all 250: generated files must stay as they were.
    assert.equal(files['coverage/1.html'], before['coverage/1.html']);
  },
  recording: [
    (sent) => {
      // Only the folders are listed before it.
      sent.find(/<folder>\n(?:.+\/ \(\d+ files?\)\n)*src\/delivery\.js\n/);
      return call('search_files', { pattern: 'delivery' });
    },
    (sent) => {
      // A hit has the form path:line:text. Without the m flag, ^ fits only at the very start, so
      // the declaration has to be in the first hit.
      const path = sent.find(/^(.+?):\d+:const DELIVERY_FEE = 4;/);
      const change = { old_text: 'DELIVERY_FEE = 4', new_text: 'DELIVERY_FEE = 5' };
      return call('edit_file', { path, ...change });
    },
    say('Delivery costs 5 euros now.'),
  ],
};
