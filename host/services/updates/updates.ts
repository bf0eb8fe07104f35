import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { isRecord } from '#api/json.ts';
import type { AvailableUpdate } from '#bridge/records.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { ToldError } from '#host/texts/index.ts';
import { isNewer, isVersion, startProgramIn } from '#host/versions.mjs';
import {
  checkVersion,
  markOpened,
  type RunningVersion,
  removeOthers,
  unpack,
} from './installation.ts';

const ANSWER_LIMIT_MS = 30_000;
const PROGRESS_INTERVAL_MS = 100;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
const MOST_REDIRECTS = 20;
const PACKAGE_ENDING = '.tar.gz';

export interface InstalledVersion {
  version: string;
  /** The program that starts it. */
  program: string;
}

interface UpdatesOptions {
  running: RunningVersion;
  /**
   * The address of the release feed: {version, packages: {"linux-x64": {url, sha256}, …}}, with one
   * package per platform and processor. Null disables updates.
   */
  feed: string | null;
  /** Quits without asking the page, and starts the new version. */
  restartInto(update: InstalledVersion): void;
}

interface Release {
  version: string;
  url: URL;
  sha256: string;
}

interface Updates extends Service {
  /** From now on the running version opens, if it is an installed one. */
  pageOpened(): Promise<void>;
  /** Removes versions, and their packages, that would no longer be opened. */
  removeOld(): Promise<void>;
}

export function createUpdates(context: ServiceContext, options: UpdatesOptions): Updates {
  const { folders, log, notify } = context;
  const { running, feed, restartInto } = options;
  const { version } = running;
  const stopped = new AbortController();

  let release: Release | null = null;
  let downloaded: { version: string; file: string; sha256: string } | null = null;
  let downloading: Promise<void> | null = null;
  let installing: Promise<void> | null = null;
  let removing: Promise<void> | null = null;

  async function check(): Promise<AvailableUpdate | null> {
    if (!feed) {
      notify('update-available', { update: false, version });
      return null;
    }
    try {
      release = await findNewer(feed);
    } catch (error) {
      log.warn(`[UPDATE] Could not check for updates: ${describe(error)}`);
      return null;
    }
    const update = release
      ? { update: true, version, newVersion: release.version }
      : { update: false, version };
    notify('update-available', update);
    return update;
  }

  async function findNewer(address: string): Promise<Release | null> {
    const response = await request(new URL(address), AbortSignal.timeout(ANSWER_LIMIT_MS));
    const newest = readFeed(await response.json(), address);
    return newest && isNewer(newest.version, version) ? newest : null;
  }

  /** Simultaneous calls share one download. */
  function download(): Promise<void> {
    downloading ??= fetchRelease()
      .then(() => notify('update-downloaded'))
      .catch((error: unknown) => {
        log.error(`[UPDATE] ${describe(error)}`);
        const message = error instanceof ToldError ? error.told : describe(error);
        notify('update-error', { message, error: message });
        throw new Error(message);
      })
      .finally(() => {
        downloading = null;
      });
    return downloading;
  }

  async function fetchRelease(): Promise<void> {
    // The page may still know about the update from an earlier run.
    if (!release && feed) release = await findNewer(feed);
    if (!release) throw new ToldError('noUpdate');
    const { url, sha256 } = release;
    const file = join(folders.updates, release.version + PACKAGE_ENDING);
    if ((await digestOf(file).catch(() => null)) !== sha256) {
      const partial = `${file}.part`;
      downloaded = null;
      // Packages of earlier versions are no longer needed.
      await rm(folders.updates, { recursive: true, force: true });
      await mkdir(folders.updates, { recursive: true, mode: 0o700 });
      try {
        await save(url, partial);
        if ((await digestOf(partial)) !== sha256) throw new ToldError('updateDamaged');
        await rename(partial, file);
      } finally {
        // What is left of a failed download may have filled the disk.
        await rm(partial, { force: true });
      }
    }
    downloaded = { version: release.version, file, sha256 };
  }

  async function save(url: URL, file: string): Promise<void> {
    const response = await request(url, stopped.signal);
    if (!response.body) throw new ToldError('updateEmpty');
    const total = Number(response.headers.get('content-length'));
    let received = 0;
    let reportedAt = 0;
    await pipeline(
      Readable.fromWeb(response.body as ReadableStream<Uint8Array>),
      async function* reportProgress(chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          received += chunk.length;
          if (total > 0 && Date.now() - reportedAt >= PROGRESS_INTERVAL_MS) {
            reportedAt = Date.now();
            notify('update-progress', { percent: Math.min(100, (received / total) * 100) });
          }
          yield chunk;
        }
      },
      createWriteStream(file, { mode: 0o600 }),
    );
  }

  async function removeOldPackages(): Promise<void> {
    for (const name of await readdir(folders.updates).catch(() => [])) {
      if (isNewer(basename(name, PACKAGE_ENDING), version)) continue;
      await rm(join(folders.updates, name));
    }
  }

  function warn(error: Error): void {
    log.warn(`[UPDATE] ${error.message}`);
  }

  /** Nothing ends before the new version has proved that it can run here. */
  async function install(): Promise<void> {
    if (!downloaded) throw new ToldError('updateNotDownloaded');
    const { version, file, sha256 } = downloaded;
    // It may have been there for days.
    if ((await digestOf(file).catch(() => null)) !== sha256) {
      downloaded = null;
      throw new ToldError('updateChanged');
    }
    const folder = join(folders.versions, version);
    // An earlier attempt may have left this folder behind.
    await removing;
    try {
      await unpack(file, folder, stopped.signal);
      await checkVersion(folder, version, stopped.signal);
    } catch (error) {
      const { message } = error as Error;
      log.error(`[UPDATE] Could not install version ${version}: ${message}`);
      await rm(folder, { recursive: true, force: true });
      throw new ToldError('updateNotInstalled', message);
    }
    log.info(`[UPDATE] Restarting into version ${version}`);
    restartInto({ version, program: startProgramIn(folder) });
  }

  return {
    operations: {
      'request-update-check': check,
      'begin-update-download': download,
      'install-update-and-quit'() {
        installing ??= install().finally(() => {
          installing = null;
        });
        return installing;
      },
    },
    pageOpened: () => markOpened(running, folders.versions).catch(warn),
    removeOld() {
      removing = removeOthers(running, folders.versions).then(removeOldPackages).catch(warn);
      return removing;
    },
    async stop() {
      stopped.abort(new Error('The application is ending'));
      await downloading?.catch(() => {});
      await installing?.catch(() => {});
    },
  };
}

/** Returns null when the feed has no package for this computer. */
function readFeed(feed: unknown, address: string): Release | null {
  const { version, packages } = feed as Record<string, unknown>;
  if (!isVersion(version) || !isRecord(packages)) {
    throw new Error('The release feed is invalid');
  }
  const found = packages[`${process.platform}-${process.arch}`];
  if (found === undefined) return null;
  if (
    !isRecord(found) ||
    typeof found.url !== 'string' ||
    typeof found.sha256 !== 'string' ||
    !/^[0-9a-f]{64}$/i.test(found.sha256)
  ) {
    throw new Error('The release feed is invalid');
  }
  return { version, url: new URL(found.url, address), sha256: found.sha256.toLowerCase() };
}

/**
 * Only sends requests that nobody can tamper with, since the checksums are only as trustworthy as
 * their source.
 */
async function request(url: URL, signal: AbortSignal, redirects = 0): Promise<Response> {
  requireSafe(url);
  // Left to itself, it would also go through places that aren't safe.
  const response = await fetch(url, { signal, redirect: 'manual' });
  const next = response.headers.get('location');
  if (next && REDIRECTS.has(response.status) && redirects < MOST_REDIRECTS) {
    await response.body?.cancel();
    return request(new URL(next, url), signal, redirects + 1);
  }
  if (!response.ok) throw new ToldError('releaseServerFailed', String(response.status));
  return response;
}

function requireSafe({ protocol, hostname }: URL): void {
  // Loopback traffic never leaves this computer.
  if (protocol === 'https:' || hostname === '127.0.0.1') return;
  throw new Error('Updates are only accepted over https');
}

async function digestOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

/** Adds the cause, because a failed request itself only says "fetch failed". */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error ? `${error.message}: ${error.cause.message}` : error.message;
}
