import { fileURLToPath, pathToFileURL } from 'node:url';
import { provideBuild } from './current-build.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

endWithNpm();
await setUp('app');

if (process.argv[2] === '--dev') {
  const { develop } = await import('./dev.mjs');
  await develop(process.argv.slice(3));
} else {
  await provideBuild();
  // Loading the host into this process means that signals, output and exit code need no forwarding.
  const host = fileURLToPath(new URL('../dist/host/main.js', import.meta.url));
  process.argv[1] = host;
  await import(pathToFileURL(host).href);
}
