import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { escapeHtml } from '#api/escape-html.ts';
import { browserSwitches, firstPageAddress } from './browser-process.ts';
import { findBrowser } from './find-browser.ts';
import { relaunch } from './shell-actions.ts';

/** Opens the window, and removes its profile once the user has closed it. */
const OPEN_AND_TIDY = `
  const { spawn } = require('node:child_process');
  const { rmSync } = require('node:fs');
  const [profile, browser, ...switches] = process.argv.slice(1);
  const tidy = () => rmSync(profile, { recursive: true, force: true, maxRetries: 10 });
  spawn(browser, switches, { stdio: 'ignore' }).on('exit', tidy).on('error', tidy);
`;

/**
 * Shows why the application can't start, in a small window that outlives this process. Does nothing
 * where no window can be shown.
 */
export async function showFailure(title: string, message: string): Promise<void> {
  const style = 'font: 15px/1.5 system-ui; margin: 2.5em; overflow-wrap: anywhere';
  const page = `<meta name=color-scheme content="light dark"><title>${escapeHtml(title)}</title>
    <body style="${style}"><p role=alert>${escapeHtml(message)}`;
  try {
    const browser = findBrowser();
    // The usual one may be what can't be used.
    const profile = await mkdtemp(join(tmpdir(), 'quelix-failure-'));
    await relaunch([
      ...[process.execPath, '-e', OPEN_AND_TIDY, '--', profile, browser],
      ...browserSwitches(profile),
      `--app=${firstPageAddress(title, page)}`,
      '--window-size=520,240',
    ]);
  } catch {
    // The message is in the terminal, too.
  }
}
