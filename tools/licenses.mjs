import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const INTRODUCTION = '# Licenses\n\nThese packages are part of the programs in this folder.';

/**
 * Writes the licenses of all packages that a bundle contains beside it, as most of them demand.
 * @type {import('esbuild').Plugin}
 */
export const licensesOfPackages = {
  name: 'licenses-of-packages',
  setup({ initialOptions, onEnd }) {
    initialOptions.metafile = true;
    const { absWorkingDir = '', outdir = '' } = initialOptions;
    onEnd(async ({ metafile }) => {
      if (!metafile) return;
      // A package can be inside another one.
      const folders = Object.keys(metafile.inputs).flatMap(
        (file) => file.match(/^(.*\/)?node_modules\/(@[^/]+\/)?[^/]+/)?.[0] ?? [],
      );
      const licenses = await Promise.all(
        [...new Set(folders)].sort().map((folder) => describeLicense(join(absWorkingDir, folder))),
      );
      await writeFile(join(outdir, 'licenses.md'), [INTRODUCTION, ...licenses].join('\n\n'));
    });
  },
};

/** @param {string} folder */
async function describeLicense(folder) {
  const { name, version, license, author } = JSON.parse(
    await readFile(join(folder, 'package.json'), 'utf8'),
  );
  const files = (await readdir(folder)).filter((file) => /^(licen[cs]e|notice)/i.test(file)).sort();
  const texts = await Promise.all(files.map((file) => readFile(join(folder, file), 'utf8')));
  // Some packages only name one of the usual licenses, whose words others have.
  if (texts.length === 0) texts.push(`Copyright (c) ${author?.name ?? author}`);
  return [`## ${name} - ${version} (${license})`, ...texts.map((text) => text.trim())].join('\n\n');
}
