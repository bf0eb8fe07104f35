import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, sep } from 'node:path';
import { codeFolders } from './current-build.mjs';

const WORK = 'standalone/agent-backend/work';
/** What agents are made of. Each folder with those beside it that it may import. */
const PARTS_OF_WORK = {
  'tools/pages': ['tools/browsers', 'tools/*.ts', 'approvals', 'said'],
  'tools/browsers': ['tools/*.ts', 'approvals', 'said'],
  'tools/services': ['tools/connectors', 'tools/*.ts', 'model', 'failures'],
  'tools/connectors': ['tools/*.ts', 'approvals', 'failures'],
  'tools/files': ['tools/documents', 'tools/*.ts', 'approvals', 'said'],
  'tools/commands': ['tools/*.ts', 'approvals', 'said'],
  'tools/documents': ['tools/*.ts'],
  'tools/knowledge': ['tools/*.ts', 'said'],
  'tools/*.ts': [],
  'approvals/review': ['approvals/*.ts', 'tools/*.ts', 'model', 'said'],
  'approvals/*.ts': ['tools/*.ts', 'said'],
  model: ['tools/*.ts', 'failures'],
  said: ['tools/*.ts'],
  failures: [],
};
/** What all of them may import. */
const BESIDE_WORK = [
  'standalone/texts',
  'standalone/secrets',
  'standalone/bundles',
  'standalone/agent-backend/*.ts',
  'standalone/agent-backend/changes',
  'standalone/agent-backend/library',
  'standalone/agent-backend/memory',
  'standalone/agent-backend/runs',
  'standalone/agent-backend/versions',
];
const FOR_SERVICES = ['browsers', 'disk', 'documents', 'loopback'];

/**
 * Each layer with what it may import, apart from itself. A star stands for any single name. A file
 * belongs to the first layer that matches.
 */
const LAYERS = {
  'page/shell': [
    'page/*/index.ts',
    'page/run-engine/*/index.ts',
    'page/run-engine/*.ts',
    'page/kit',
    'page/foundation',
    'page/locales',
  ],
  'page/run-engine': ['page/foundation'],
  'page/kit': ['page/foundation/texts', 'page/foundation/appearance', 'page/foundation/keyboard'],
  'page/foundation': ['page/locales'],
  'page/locales': [],
  // Has no screen; those of the workspace draw what it returns.
  'page/workspace/run-reader': [
    'page/run-engine/*/index.ts',
    'page/kit',
    'page/foundation',
    'page/locales',
  ],
  // The features.
  'page/*': [
    'page/*/index.ts',
    'page/run-engine/*/index.ts',
    'page/run-engine/*.ts',
    'page/kit',
    'page/foundation',
    'page/locales',
  ],

  'host/shell': [
    'host/services/index.ts',
    'host/platform/index.ts',
    'host/texts',
    'host/*.*',
    'disk',
    'loopback',
  ],
  'host/services': [
    'host/platform/index.ts',
    'host/texts',
    'host/*.*',
    'browsers',
    'disk',
    'documents',
    'loopback',
  ],
  'host/platform': ['host/texts', 'browsers', 'disk', 'loopback'],
  'host/texts': [],
  'host/*.*': ['browsers', 'disk'],

  ...Object.fromEntries(
    Object.entries(PARTS_OF_WORK).map(([part, others]) => [
      `${WORK}/${part}`,
      [...others.map((other) => `${WORK}/${other}`), ...BESIDE_WORK, ...FOR_SERVICES],
    ]),
  ),
  standalone: [WORK, ...FOR_SERVICES],
  browsers: ['disk', 'loopback'],
  disk: [],
  documents: [],
  loopback: [],
  bridge: [],
  api: [],
};

/** The shared folders, with those that may use them. */
const SHARED = {
  api: ['page', 'host', 'standalone', 'browsers', 'disk'],
  bridge: ['page', 'host'],
};

/** Packages that only some folders may use. */
const PACKAGES = {
  'puppeteer-core': ['host/platform', 'standalone/agent-backend'],
  'radix-ui': ['page/kit'],
  sonner: ['page/kit'],
  react: ['page'],
  'react-dom': ['page'],
  'node:*': ['host', 'standalone', 'browsers', 'disk', 'documents', 'loopback'],
};

/** Entry points, the gallery and tests may import anything. */
const UNBOUND =
  /^(page|host)\/main\.tsx?$|^page\/gallery\/|\/testing\/|^standalone\/agent-backend\/trial-tasks\/|\.test\.tsx?$|-in-browser\.tsx$/;

const files = codeFolders
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) =>
      withSlashes(join(folder, name)),
    ),
  )
  .filter((file) => /\.tsx?$/.test(file) && !UNBOUND.test(file));

/** @type {Map<string, Set<string>>} */
const usedFeatures = new Map();
const faults = files.flatMap((file) =>
  importsOf(file).flatMap((target) => {
    const reason = /^[.#]/.test(target) ? checkFile(file, target) : checkPackage(file, target);
    return reason ? `${file} imports ${target}: ${reason}` : [];
  }),
);
for (const feature of usedFeatures.keys()) {
  if (uses(feature, feature)) faults.push(`${feature} is in a circle of features`);
}

// What ARCHITECTURE.md names must be there, at least as the end of a path.
const places = [...codeFolders, 'e2e', 'tools'].flatMap((folder) =>
  ['', ...readdirSync(folder, { recursive: true, encoding: 'utf8' })].map(
    (name) => `/${withSlashes(join(folder, name))}/`,
  ),
);
for (const [, name = ''] of readFileSync('ARCHITECTURE.md', 'utf8').matchAll(
  /`([\w./-]+?)(?:\/|(?<=\.m?ts))`/g,
)) {
  const isThere = places.some((place) => place.endsWith(`/${name}/`));
  if (!isThere) faults.push(`ARCHITECTURE.md names ${name}, which doesn't exist`);
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exitCode = 1;

/** @param {string} file */
function importsOf(file) {
  const imports = readFileSync(file, 'utf8').matchAll(/\b(?:from|import)\s*\(?\s*'([^'\n]+)'/g);
  return [...imports].map(([, target = '']) => target);
}

/**
 * @param {string} file
 * @param {string} target
 * @returns {string | undefined} what is wrong with the import
 */
function checkFile(file, target) {
  const path = target.startsWith('#')
    ? target.slice(1)
    : withSlashes(normalize(join(dirname(file), target)));
  const layer = layerOf(file);
  const allowed = layer && LAYERS[layer];
  if (!allowed) return 'tools/layers.mjs has no layer for this folder';

  // Each feature is a layer of its own.
  const own = layer === 'page/*' ? folderOf(file) : layer;
  if (layer === 'page/*' && fits(path, 'page/*/index.ts') && folderOf(path) !== own) {
    usedFeatures.set(own, (usedFeatures.get(own) ?? new Set()).add(folderOf(path)));
  }
  const shared = Object.entries(SHARED).flatMap(([name, users]) =>
    users.some((user) => fits(file, user)) ? name : [],
  );
  if ([...allowed, ...shared].some((name) => fits(path, name))) return undefined;
  // A feature may have a layer inside it, with a door of its own.
  const isOpen = layerOf(path) === layer || path.endsWith('/index.ts');
  if (isOpen && fits(path, own)) return undefined;
  return `${own} may import only ${[...allowed, ...shared].join(', ') || 'its own files'}`;
}

/**
 * @param {string} path
 * @returns {keyof typeof LAYERS | undefined}
 */
function layerOf(path) {
  const names = /** @type {(keyof typeof LAYERS)[]} */ (Object.keys(LAYERS));
  return names.find((name) => fits(path, name));
}

/**
 * @param {string} file
 * @param {string} name
 * @returns {string | undefined} what is wrong with the import
 */
function checkPackage(file, name) {
  const [, owners] = Object.entries(PACKAGES).find(([pattern]) => fits(name, pattern)) ?? [];
  if (!owners || owners.some((owner) => fits(file, owner))) return undefined;
  return `only ${owners.join(', ')} may import it`;
}

/**
 * Whether the path is the one named by the pattern, or is inside it.
 * @param {string} path
 * @param {string} pattern
 */
function fits(path, pattern) {
  const expression = pattern.replaceAll('.', '\\.').replaceAll('*', '[^/]+');
  return new RegExp(`^${expression}(/|$)`).test(path);
}

/**
 * Whether a feature needs another one, directly or through others.
 * @param {string} feature
 * @param {string} other
 * @param {Set<string>} seen
 * @returns {boolean}
 */
function uses(feature, other, seen = new Set()) {
  if (seen.has(feature)) return false;
  seen.add(feature);
  const used = [...(usedFeatures.get(feature) ?? [])];
  return used.includes(other) || used.some((next) => uses(next, other, seen));
}

/**
 * Returns the feature's folder, for example "page/skills".
 * @param {string} path
 */
function folderOf(path) {
  return path.split('/', 2).join('/');
}

/** @param {string} path */
function withSlashes(path) {
  return path.replaceAll(sep, '/');
}
