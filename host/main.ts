import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { fileURLToPath } from 'node:url';
import { normalizeLanguageTag } from '#api/languages.ts';
import manifest from '../package.json' with { type: 'json' };
import { findFolders } from './folders.ts';
import { openLog } from './log.ts';
import {
  DesktopError,
  findBrowser,
  registerUrlScheme,
  relaunch,
  showFailure,
  systemLocale,
  takeInstanceLock,
} from './platform/index.ts';
import { readCommandLine, readSettings } from './settings.ts';
import { createApplication } from './shell/application.ts';
import { speak } from './texts/languages.ts';

/** The exit code that makes `npm run dev` start the host again. */
const RESTART_EXIT_CODE = 75;

/** Runs the host, from its command line to its end. */
async function main(): Promise<void> {
  const language = normalizeLanguageTag(systemLocale());
  speak(language);
  const settings = readSettings(process.env);
  const { developer, deepLink } = readCommandLine(process.argv.slice(2));
  const folders = findFolders({
    platform: process.platform,
    env: process.env,
    home: homedir(),
    userDataFolder: settings.userDataFolder,
  });

  const browser = findBrowser();
  const pageScript = await readFile(new URL('./page-script.js', import.meta.url), 'utf8');
  const lock = await takeInstanceLock(folders.userData, (parameters) => {
    if (application.isLeaving()) return false;
    const { deepLink } = readCommandLine(parameters);
    if (deepLink) application.openLink(deepLink);
    else void application.showWindow();
    return true;
  });
  // The running instance handles this one's arguments.
  if (!lock) return;

  // No `await` until the application exists: another instance may contact it at any moment.
  const command = [process.execPath, fileURLToPath(import.meta.url)];
  const log = openLog(folders.log);
  const application = createApplication({
    version: manifest.version,
    browser,
    pageFolder: fileURLToPath(new URL('../page', import.meta.url)),
    pageScript,
    programs: new URL('.', import.meta.url),
    resources: new URL('../../resources/', import.meta.url),
    language,
    developer,
    settings,
    folders,
    log,
    async leave(startAgain) {
      await lock.release();
      // In development, the server starts the host again.
      if (startAgain && settings.pageUrl) process.exit(RESTART_EXIT_CODE);
      if (startAgain) await relaunch([...command, ...(developer ? ['--enable-devtools'] : [])]);
      process.exit();
    },
  });
  // A window that closes during a call must not crash the host.
  process.on('unhandledRejection', (error) => log.error(`[WINDOW] ${error}`));
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => void application.shutDown());
  }

  registerUrlScheme('quelix', command).catch((error: Error) =>
    log.warn(`[PROTOCOL] ${error.message}`),
  );
  await application.start();
  if (deepLink) application.openLink(deepLink);
}

main().catch(async (error: unknown) => {
  // However the process ends from here on, it has failed.
  process.exitCode = 1;
  // The user needs no stack trace for a problem they can fix themselves.
  console.error(error instanceof DesktopError ? error.message : error);
  // Started by a link or an icon, nobody sees the terminal.
  if (!process.stderr.isTTY) await showFailure('Quelix', String((error as Error).message ?? error));
  process.exit();
});
