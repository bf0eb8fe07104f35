/*
 * Puts small scripts under the names of real programs into a temporary folder and checks the line
 * that agents get about them. The second test depends on state that the module keeps between
 * calls, so the order of its steps matters.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { describePrograms, lookForNewPrograms, lookForPrograms } from './programs-for-documents.ts';

test.skipIf(process.platform === 'win32')(
  'agents learn which programs for documents there are, without starting a placeholder',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const put = (name: string, script: string) =>
      writeFile(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    // It ignores its arguments and prints what the search for packages would print.
    await put('python3', 'echo docx pypdf');
    await put('soffice', 'exit');
    expect(await lookForPrograms({ PATH: folder })).toBe(
      'Programs for documents: python3 (with docx, pypdf; without openpyxl, pptx, reportlab, pandas, matplotlib, PIL), no node, LibreOffice (soffice).',
    );
    expect(await lookForPrograms({ PATH: '/usr/bin' }, 'darwin')).toMatch('no python3, ');
  },
);

test.skipIf(process.platform === 'win32')(
  "the next task knows what was installed during the last one, however long the user's shell takes",
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-programs-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    vi.stubEnv('PATH', folder);
    // The shell that would tell where the user's programs are.
    vi.stubEnv('SHELL', '/bin/false');
    // This call fills the remembered line. Without it, `lookForNewPrograms` would only start a
    // first search.
    expect(await describePrograms()).toMatch('no node, no LibreOffice');
    await writeFile(join(folder, 'node'), '#!/bin/sh\n', { mode: 0o755 });
    const slow = join(folder, 'slow-shell');
    // The full path is needed because PATH names only the test's folder. Three seconds far exceed
    // the 300 ms that a task waits, so `node` must be found with the variables already known.
    await writeFile(slow, '#!/bin/sh\nexec /bin/sleep 3\n', { mode: 0o755 });
    vi.stubEnv('SHELL', slow);
    lookForNewPrograms();
    expect(await describePrograms()).toMatch(', node, no LibreOffice');
  },
);
