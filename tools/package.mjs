import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import manifest from '../package.json' with { type: 'json' };
import { provideBuild } from './current-build.mjs';
import { loadedPackages } from './host-bundles.mjs';
import { endWithNpm } from './npm-shell.mjs';
import { setUp } from './setup.mjs';

// Makes the package from which other computers like this one install this version, and announces it
// in a release feed.

/**
 * @typedef {object} InstalledPackage
 * @property {Record<string, string>} [dependencies]
 * @property {Record<string, string>} [optionalDependencies]
 * @property {Record<string, string>} [peerDependencies]
 * @property {Record<string, { optional?: boolean }>} [peerDependenciesMeta]
 */

const root = fileURLToPath(new URL('..', import.meta.url));
const output = join(root, 'dist/packages');
const machine = `${process.platform}-${process.arch}`;

/** What packages contain for developers only. It would make this one twice as large. */
const forDevelopers = /\.(map|[cm]?ts|mdx?)$/;
const license = /licen[cs]e|notice/i;

endWithNpm();
await setUp('packages');
await provideBuild();
// Imported late, because on a new machine they have only just been installed.
const { build } = await import('esbuild');
const { create } = await import('tar');

const archive = `${manifest.name}-${manifest.version}-${machine}.tar.gz`;
await mkdir(output, { recursive: true });
await create(
  {
    file: join(output, archive),
    cwd: root,
    gzip: { level: 9 },
    // The same content always gives the same package.
    portable: true,
    noMtime: true,
    noDirRecurse: true,
  },
  await listFiles(),
);
await announce();
console.log(join('dist', 'packages', archive));

async function listFiles() {
  const own = await Promise.all(['dist/host', 'dist/page', 'resources'].map(filesIn));
  const packages = await Promise.all([...(await findPackages())].map(filesIn));
  return [
    'package.json',
    ...own.flat().filter((file) => !file.endsWith('.map')),
    ...packages.flat().filter((file) => license.test(file) || !forDevelopers.test(file)),
  ].sort();
}

/**
 * Returns the files in a folder, without those of packages inside a package.
 * @param {string} folder
 * @returns {Promise<string[]>}
 */
async function filesIn(folder) {
  const entries = await readdir(join(root, folder), { withFileTypes: true });
  const files = entries.map(async (entry) => {
    const place = `${folder}/${entry.name}`;
    if (entry.isFile()) return [place];
    if (entry.name === 'node_modules') return [];
    if (entry.isDirectory()) return filesIn(place);
    throw new Error(`${place} leads elsewhere, and can't be packaged`);
  });
  return (await Promise.all(files)).flat();
}

/** Returns the folders of all packages that the programs load while they are running. */
async function findPackages() {
  /** @type {Record<string, InstalledPackage>} */
  const installed = JSON.parse(
    await readFile(join(root, 'node_modules/.package-lock.json'), 'utf8'),
  ).packages;
  /** @type {Set<string>} */
  const found = new Set();

  /**
   * @param {string} name
   * @param {string} user The folder of the package that needs it.
   */
  function add(name, user) {
    const place = `${user}node_modules/${name}`;
    if (found.has(place)) return;
    const entry = installed[place];
    if (!entry) {
      // Nowhere above either, an optional package is for other platforms.
      if (user) add(name, user.slice(0, user.lastIndexOf('node_modules/')));
      return;
    }
    found.add(place);
    const { dependencies, optionalDependencies, peerDependencies, peerDependenciesMeta } = entry;
    const peers = Object.keys(peerDependencies ?? {}).filter(
      (name) => !peerDependenciesMeta?.[name]?.optional,
    );
    const needed = { ...dependencies, ...optionalDependencies };
    for (const name of [...Object.keys(needed), ...peers]) add(name, `${place}/`);
  }

  const { packages } = JSON.parse(await readFile(join(root, 'dist/host/contents.json'), 'utf8'));
  for (const path of [...packages, ...(await packagesOfScripts())]) {
    const [name = ''] = path.match(/^(@[^/]+\/)?[^/]+/) ?? [];
    add(name, '');
  }
  return found;
}

/** The scripts in `resources` run as they are. */
async function packagesOfScripts() {
  const { metafile } = await build({
    absWorkingDir: root,
    entryPoints: ['resources/scripts/*.mjs'],
    outdir: output,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    metafile: true,
    write: false,
  });
  return Object.values(metafile.outputs).flatMap(({ imports }) => loadedPackages(imports));
}

/** Packages for other machines, made from the same version, stay in the feed. */
async function announce() {
  const file = join(output, 'feed.json');
  const feed = JSON.parse(await readFile(file, 'utf8').catch(() => '{}'));
  const others = feed.version === manifest.version ? feed.packages : {};
  const sha256 = createHash('sha256')
    .update(await readFile(join(output, archive)))
    .digest('hex');
  const packages = { ...others, [machine]: { url: archive, sha256 } };
  await writeFile(file, `${JSON.stringify({ version: manifest.version, packages }, null, 2)}\n`);
}
