import { readdirSync, statSync } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';

const NOT_OURS = /^(\..*|node_modules|dist|test-results)$/;

/**
 * What `npm test` runs for its arguments. Each is a part of the paths of test files. One that is in
 * none of them can be a source file or a folder, and stands for the unit tests that import it.
 * @param {string} root
 * @param {string[]} given
 */
export async function chooseTests(root, given) {
  const tests = findTests(root).map((file) => fromRoot(root, file));
  /** @type {string[]} */
  const names = [];
  /** @type {string[]} */
  const sources = [];
  for (const one of given) {
    const path = fromRoot(root, resolve(root, one));
    if (tests.some((test) => test.includes(path))) names.push(path);
    else if (statSync(join(root, path), { throwIfNoEntry: false })) sources.push(path);
    else names.push(one);
  }
  return { names, ...(await findImporting(root, sources)) };
}

/**
 * Finds the unit tests that import files and folders, be it through other files.
 * @param {string} root
 * @param {string[]} sources
 */
async function findImporting(root, sources) {
  /** @type {Set<string>} */
  const importing = new Set();
  /** @type {string[]} */
  const notImported = [];
  if (sources.length > 0) {
    // Only now, because `npm test` may have had to install it.
    const { createVitest } = await import('vitest/node');
    const vitest = await createVitest('test', { root, watch: false });
    for (const source of sources) {
      vitest.config.related = filesIn(join(root, source));
      const found = await vitest.getRelevantTestSpecifications();
      for (const { moduleId } of found) importing.add(fromRoot(root, moduleId));
      if (found.length === 0) notImported.push(source);
    }
    await vitest.close();
  }
  return { importing: [...importing], notImported };
}

/** @param {string} path */
function filesIn(path) {
  const files = statSync(path).isDirectory()
    ? readdirSync(path, { recursive: true, encoding: 'utf8' }).map((name) => join(path, name))
    : [path];
  return files.map((file) => file.replaceAll(sep, '/'));
}

/**
 * @param {string} folder
 * @returns {string[]}
 */
function findTests(folder) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return NOT_OURS.test(entry.name) ? [] : findTests(path);
    return /\.test\.tsx?$/.test(entry.name) ? path : [];
  });
}

/**
 * @param {string} root
 * @param {string} path
 */
function fromRoot(root, path) {
  return relative(root, path).replaceAll(sep, '/');
}
