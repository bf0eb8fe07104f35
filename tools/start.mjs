import { homedir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { findUserData } from '../host/user-data.mjs';
import { findInstalledVersion, isNewer, startProgramIn } from '../host/versions.mjs';
import manifest from '../package.json' with { type: 'json' };
import { provideBuild } from './current-build.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

endWithNpm();
if (process.argv[2] === '--dev') {
  await setUp('app');
  const { develop } = await import('./dev.mjs');
  await develop(process.argv.slice(3));
} else {
  const host = (await provideUpdate()) ?? (await provideCheckout());
  // Loading the host into this process means that signals, output and exit code need no forwarding.
  process.argv[1] = host;
  await import(pathToFileURL(host).href);
}

/**
 * Returns the host of an installed version if that is newer than the checkout, which must not open
 * the newer one's data.
 */
async function provideUpdate() {
  const userData = findUserData({
    platform: process.platform,
    env: process.env,
    home: homedir(),
    userDataFolder: process.env.QUELIX_USER_DATA,
  });
  const versions = join(userData, 'versions');
  const installed = findInstalledVersion(versions);
  if (!installed || !isNewer(installed, manifest.version)) return null;
  console.error(
    `Opening version ${installed}, which Quelix has installed: this folder has ${manifest.version}.`,
  );
  await setUp('browser');
  return startProgramIn(join(versions, installed));
}

async function provideCheckout() {
  await setUp('app');
  await provideBuild();
  return startProgramIn(fileURLToPath(new URL('..', import.meta.url)));
}
