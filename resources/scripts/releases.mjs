/**
 * The outside programs that agents need, each pinned to one release.
 * @typedef {object} Release
 * @property {string} version
 * @property {string} archive The address of the archive for this machine.
 * @property {string} checksums The address of the publisher's list of SHA-256 checksums.
 * @property {string[]} programs What is taken out of the archive.
 */

const machine = `${process.platform}-${process.arch}`;

/** @type {Record<string, string>} */
const uvTargets = {
  'darwin-arm64': 'aarch64-apple-darwin',
  'darwin-x64': 'x86_64-apple-darwin',
  'linux-arm64': 'aarch64-unknown-linux-gnu',
  'linux-x64': 'x86_64-unknown-linux-gnu',
  'win32-arm64': 'aarch64-pc-windows-msvc',
  'win32-x64': 'x86_64-pc-windows-msvc',
};

/** @type {Record<string, string>} */
const bunTargets = {
  'darwin-arm64': 'darwin-aarch64',
  'darwin-x64': 'darwin-x64',
  'linux-arm64': 'linux-aarch64',
  'linux-x64': 'linux-x64',
  // Windows runs it on other processors too.
  'win32-arm64': 'windows-x64',
  'win32-x64': 'windows-x64',
};

/** @type {Record<string, (site: string) => Release>} */
const releases = {
  uv(site) {
    const version = '0.9.0';
    const folder = `${site}/astral-sh/uv/releases/download/${version}`;
    const ending = process.platform === 'win32' ? 'zip' : 'tar.gz';
    const archive = `${folder}/uv-${target('uv', uvTargets)}.${ending}`;
    return { version, archive, checksums: `${archive}.sha256`, programs: ['uv', 'uvx'] };
  },
  bun(site) {
    const version = '1.3.0';
    const folder = `${site}/oven-sh/bun/releases/download/bun-v${version}`;
    const archive = `${folder}/bun-${target('bun', bunTargets)}.zip`;
    return { version, archive, checksums: `${folder}/SHASUMS256.txt`, programs: ['bun'] };
  },
};

/**
 * @param {string} name
 * @param {string} site
 */
export function findRelease(name, site) {
  const release = releases[name];
  if (!release) throw new Error(`Unknown program: ${name}`);
  return release(site);
}

/**
 * @param {string} name
 * @param {Record<string, string>} targets
 */
function target(name, targets) {
  const found = targets[machine];
  if (!found) throw new Error(`There is no ${name} for this computer (${machine})`);
  return found;
}
