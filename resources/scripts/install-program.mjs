import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { chmod, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { extract } from 'tar';
import { openPromise } from 'yauzl';
import { findRelease } from './releases.mjs';

// node install-program.mjs <name> <folder> [<site>]: puts one pinned program into a folder.

const timeLimit = 15 * 60_000;
const ending = process.platform === 'win32' ? '.exe' : '';

/**
 * @param {string} name
 * @param {string} folder
 * @param {string} site
 */
async function install(name, folder, site) {
  const release = findRelease(name, site);
  // Beside the place where the programs go, so that they can be moved there whole.
  const workshop = join(folder, `.${name}-download`);
  await rm(workshop, { recursive: true, force: true });
  await mkdir(workshop, { recursive: true, mode: 0o700 });
  try {
    console.log(`Downloading ${name} ${release.version}`);
    const file = basename(new URL(release.archive).pathname);
    const [archive, checksums] = await Promise.all([
      download(release.archive),
      download(release.checksums),
    ]);
    const digest = createHash('sha256').update(archive).digest('hex');
    if (digest !== findChecksum(checksums.toString(), file)) {
      throw new Error(`The checksum of ${file} is wrong: it is not installed`);
    }

    const place = join(workshop, file);
    await writeFile(place, archive);
    const wanted = release.programs.map((program) => program + ending);
    await (file.endsWith('.zip') ? unzip : untar)(place, workshop, wanted);
    // The one that the installation goes by comes last: it stands for all of them.
    for (const program of wanted.reverse()) {
      await chmod(join(workshop, program), 0o755);
      await rename(join(workshop, program), join(folder, program));
    }
    console.log(`Installed ${name} ${release.version}`);
  } finally {
    await rm(workshop, { recursive: true, force: true });
  }
}

/** @param {string} address */
async function download(address) {
  const response = await fetch(address, { signal: AbortSignal.timeout(timeLimit) });
  if (!response.ok) throw new Error(`${address} answered ${response.status}`);
  return Buffer.from(await response.arrayBuffer());
}

/**
 * The lines are "<checksum>  <file>", with a "*" before the name of a binary file.
 * @param {string} list
 * @param {string} file
 */
function findChecksum(list, file) {
  for (const line of list.split('\n')) {
    const [checksum, name] = line.trim().split(/\s+\*?/);
    if (name === file) return checksum?.toLowerCase();
  }
  throw new Error(`There is no checksum for ${file}`);
}

/**
 * @param {string} archive
 * @param {string} folder
 * @param {string[]} wanted
 */
async function untar(archive, folder, wanted) {
  await extract({
    file: archive,
    cwd: folder,
    strip: 1,
    strict: true,
    filter: (path) => wanted.includes(basename(path)),
  });
}

/**
 * @param {string} archive
 * @param {string} folder
 * @param {string[]} wanted
 */
async function unzip(archive, folder, wanted) {
  const zip = await openPromise(archive);
  for await (const entry of zip.eachEntry()) {
    const name = basename(entry.fileName);
    if (!wanted.includes(name)) continue;
    await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(join(folder, name)));
  }
}

const [name = '', folder = '', site = 'https://github.com'] = process.argv.slice(2);
try {
  await install(name, folder, site);
} catch (error) {
  console.error(describe(error));
  process.exitCode = 1;
}

/**
 * A failed request says only "fetch failed"; what happened is its cause.
 * @param {unknown} error
 */
function describe(error) {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error ? `${error.message}: ${error.cause.message}` : error.message;
}
