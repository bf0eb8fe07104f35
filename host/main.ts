import { readFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { fileURLToPath } from 'node:url';
import manifest from '../package.json' with { type: 'json' };
import { findFolders } from './folders.ts';
import { openLog } from './log.ts';
import {
  DesktopError,
  findBrowser,
  registerUrlScheme,
  relaunch,
  takeInstanceLock,
} from './platform/index.ts';
import { readCommandLine, readSettings } from './settings.ts';
import { createApplication } from './shell/application.ts';

/** Exit code that asks `npm run dev` for another start. */
const START_ANEW = 75;

/** The life of the host, from its command line to its end. */
async function main(): Promise<void> {
  const settings = readSettings(process.env);
  const { developer, deepLink } = readCommandLine(process.argv.slice(2));
  const folders = findFolders({
    platform: process.platform,
    env: process.env,
    home: homedir(),
    temporary: tmpdir(),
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
  // The running instance has taken over what this one was asked to do.
  if (!lock) return;

  // No pause from here to the application: the next instance may speak to it at once.
  const command = [process.execPath, fileURLToPath(import.meta.url)];
  const log = openLog(folders.log);
  const application = createApplication({
    version: manifest.version,
    browser,
    pageFolder: fileURLToPath(new URL('../page', import.meta.url)),
    pageScript,
    programs: new URL('.', import.meta.url),
    resources: new URL('../../resources/', import.meta.url),
    developer,
    settings,
    folders,
    log,
    async leave(startAnew) {
      await lock.release();
      // The development server starts it, so that both go on together.
      if (startAnew && settings.pageUrl) process.exit(START_ANEW);
      if (startAnew) await relaunch([...command, ...(developer ? ['--enable-devtools'] : [])]);
      process.exit(0);
    },
  });
  // A window that closes while it is being asked something must not take the host with it.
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

main().catch((error: unknown) => {
  // What the user can mend is told in one sentence; anything else is a fault of ours.
  console.error(error instanceof DesktopError ? error.message : error);
  process.exit(1);
});
