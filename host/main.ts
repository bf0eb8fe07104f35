import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { fileURLToPath } from 'node:url';
import { normalizeLanguageTag } from '#api/languages.ts';
import { onlyLoads } from '#api/load-only.ts';
import manifest from '../package.json' with { type: 'json' };
import { findFolders } from './folders.ts';
import { loadPrograms } from './load-programs.ts';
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
import { handOver, reportToFormerVersion } from './services/index.ts';
import { readCommandLine, readSettings, writeCommandLine } from './settings.ts';
import { createApplication } from './shell/application.ts';
import { speak } from './texts/languages.ts';

/** The exit code that makes `npm run dev` start the host again. */
const RESTART_EXIT_CODE = 75;
const END_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

/** Runs the host, from its command line to its end. */
async function main(): Promise<void> {
  const language = normalizeLanguageTag(systemLocale());
  speak(language);
  const settings = readSettings(process.env);
  const { developer, deepLink, failedUpdate } = readCommandLine(process.argv.slice(2));
  const browser = findBrowser();
  const folders = findFolders({
    browser,
    platform: process.platform,
    env: process.env,
    home: homedir(),
    userDataFolder: settings.userDataFolder,
  });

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
    failedUpdate,
    async leave(next) {
      await lock.release();
      // From here on they end this process at once.
      for (const signal of END_SIGNALS) process.removeAllListeners(signal);
      if (next === 'nothing') process.exit();
      // In development, the server starts the host again.
      if (settings.pageUrl) process.exit(RESTART_EXIT_CODE);
      if (next === 'same-version') {
        await relaunch([...command, ...writeCommandLine({ developer })]);
        process.exit();
      }
      const { version, program } = next;
      const reason = await handOver(program, writeCommandLine({ developer }));
      if (reason !== null) {
        log.error(`[UPDATE] Version ${version} did not open: ${reason}`);
        const failedUpdate = { version, reason };
        await relaunch([...command, ...writeCommandLine({ developer, failedUpdate })]);
      }
      process.exit();
    },
  });
  // A window that closes during a call must not crash the host.
  process.on('unhandledRejection', (error) => log.error(`[WINDOW] ${error}`));
  for (const signal of END_SIGNALS) {
    process.once(signal, () => void application.shutDown());
  }

  registerUrlScheme('quelix', command).catch((error: Error) =>
    log.warn(`[PROTOCOL] ${error.message}`),
  );
  await application.start();
  if (deepLink) application.openLink(deepLink);
}

async function explainFailure(error: unknown): Promise<void> {
  // However the process ends from here on, it has failed.
  process.exitCode = 1;
  // The user needs no stack trace for a problem they can fix themselves.
  console.error(error instanceof DesktopError ? error.message : error);
  const message = String((error as Error).message ?? error);
  // A former version opens again and explains it.
  const isExplained = await reportToFormerVersion(message);
  // Started by a link or an icon, nobody sees the terminal.
  if (!isExplained && !process.stderr.isTTY) await showFailure('Quelix', message);
  process.exit();
}

/** Shows the version that is about to install this one that it can run on this computer. */
async function proveThatItLoads(): Promise<void> {
  await loadPrograms(new URL('.', import.meta.url));
  process.stdout.write(manifest.version, () => process.exit());
}

if (onlyLoads()) void proveThatItLoads();
else main().catch(explainFailure);
