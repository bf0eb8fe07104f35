import { startChromium } from '../browser-process.ts';
import { openAgentsPort } from './agents-port.ts';
import { SharedPipe } from './shared-pipe.ts';

/**
 * A program of its own: a browser with a window, which the user's other programs can drive. It outlives
 * the application, and ends with its browser.
 */
async function main([executable = '', port = '', profileFolder = '']: string[]): Promise<void> {
  // The browser goes with this process.
  process.once('SIGTERM', () => process.exit(1));
  const { browser, ended } = await startChromium(
    executable,
    commandLine(profileFolder),
    (target) => target.type() === 'browser',
  );
  const control = await browser.target().createCDPSession();
  const pipe = new SharedPipe(browser, control);
  const opened = await openAgentsPort(Number(port), async () => ({ control, pipe }));
  // Whoever asked for the browser would speak to somebody else.
  if (opened.port !== Number(port)) throw new Error(`Another program has port ${port}`);
  browser.once('disconnected', opened.close);
  await ended;
}

function commandLine(profileFolder: string): string[] {
  const switches = [
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-quic',
    '--disable-sync',
  ];
  // Chromium refuses to run as root with its sandbox; the second switch hides its warning bar.
  if (process.getuid?.() === 0) switches.push('--no-sandbox', '--test-type');
  return [...switches, 'about:blank'];
}

main(process.argv.slice(2)).then(
  () => process.exit(0),
  () => process.exit(1),
);
