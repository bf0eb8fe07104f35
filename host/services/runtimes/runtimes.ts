import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { IpcResult } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { type RunningProgram, startProgram } from '#host/services/backend/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { ToldError, toldOf } from '#host/texts/index.ts';
import { withInternet } from '#loopback/internet-variables.mjs';
import { createInstallationLock } from './installation-lock.ts';
import { installationSteps, type Step, uvEnvironment } from './outside-backend.ts';

const END_LIMIT_MS = 5000;

interface RuntimesOptions {
  /** The application's version. */
  version: string;
  /** The folder of a Python backend, or null for the built-in one, which needs no installation. */
  outsideBackend: string | null;
  /** The folder with the install scripts. */
  scripts: string;
  proxy?: string | null;
  /** Called when everything is installed, after `provide` has returned. */
  onInstalled(): void;
  /** Where programs are downloaded from, for tests. */
  site?: string;
}

interface Runtimes extends Service {
  /** Whether the page should begin with its installation screen. */
  needsInstallation(): Promise<boolean>;
  /** Installs whatever is missing. Never rejects. */
  provide(): Promise<IpcResult>;
  stop(): Promise<void>;
}

/** Makes sure that everything the agent backend needs is installed. */
export function createRuntimes(context: ServiceContext, options: RuntimesOptions): Runtimes {
  const { folders, log, notify } = context;
  const { version, outsideBackend } = options;
  const lock = createInstallationLock(join(folders.runtimes, 'installing'));
  const steps = outsideBackend
    ? installationSteps({ ...options, folders, folder: outsideBackend })
    : [];

  let providing: Promise<IpcResult> | null = null;
  let isInstalling = false;
  let running: RunningProgram | null = null;
  let isStopped = false;

  /** Simultaneous calls share one run and its outcome. */
  function provide(): Promise<IpcResult> {
    providing ??= installWhatIsMissing()
      .then((): IpcResult => {
        // Deferred until the caller has its answer: otherwise the page would mistake the new
        // backend's readiness for the old one's.
        if (!isStopped) setImmediate(options.onInstalled);
        return { success: true };
      })
      .catch((error: Error): IpcResult => {
        log.error(`[DEPS INSTALL] ${error.message}`);
        return { success: false, error: toldOf(error) };
      })
      .finally(() => {
        providing = null;
      });
    return providing;
  }

  async function installWhatIsMissing(): Promise<void> {
    const previous = await installedVersion();
    const isNewVersion = previous !== version;
    if (isNewVersion || !(await isInstalled())) {
      // The built-in backend needs no installation, so none is shown.
      if (steps.length > 0) {
        if (isNewVersion) announceVersion(previous);
        await install();
      }
      await writeWholeFile(folders.installedVersion, version).catch((error: Error) =>
        // Harmless: the next start checks again.
        log.warn(`[DEPS INSTALL] Could not save the version: ${error.message}`),
      );
    }
  }

  async function install(): Promise<void> {
    if (!(await lock.take())) throw new ToldError('alreadyInstalling');
    isInstalling = true;
    notify('install-dependencies-start');
    try {
      for (const step of steps) {
        if (!(await step.isDone())) await carryOut(step);
      }
      notify('install-dependencies-complete', { success: true });
    } catch (error) {
      notify('install-dependencies-complete', { success: false, error: toldOf(error) });
      throw error;
    } finally {
      isInstalling = false;
      await lock.release();
    }
  }

  async function carryOut({ program, finish }: Step): Promise<void> {
    if (isStopped) throw new Error('The installation was cancelled');
    const report = (type: 'stdout' | 'stderr') => (data: string) => {
      log.info(`[DEPS INSTALL] ${data}`);
      notify('install-dependencies-log', { type, data });
    };
    running = startProgram(program, {
      env: { ...withInternet(process.env, options.proxy), ...uvEnvironment(folders) },
      onOutputLine: report('stdout'),
      onErrorLine: report('stderr'),
    });
    const { success, reason } = await running.ended;
    running = null;
    if (!success) throw new Error(reason);
    await finish?.();
  }

  function announceVersion(previous: string | null): void {
    notify('update-notification', {
      type: 'version-update',
      currentVersion: version,
      previousVersion: previous ?? 'none',
      reason: previous === null ? 'version file not exist' : 'version not match',
    });
  }

  async function installedVersion(): Promise<string | null> {
    const text = await readFile(folders.installedVersion, 'utf8').catch(() => '');
    return text.trim() || null;
  }

  async function isInstalled(): Promise<boolean> {
    const done = await Promise.all(steps.map((step) => step.isDone()));
    return done.every(Boolean);
  }

  return {
    operations: {
      async 'get-installation-status'() {
        const hasLockFile = await lock.isHeld();
        return { success: true, isInstalling, hasLockFile, timestamp: Date.now() };
      },
      'check-and-install-deps-on-update': provide,
      async 'query-runtime-installed'() {
        try {
          return { success: true, isInstalled: await isInstalled() };
        } catch (error) {
          return { success: false, error: (error as Error).message };
        }
      },
    },
    async needsInstallation() {
      if (steps.length === 0) return false;
      // The installation screen reports a backend that can't be read.
      return (await installedVersion()) !== version || !(await isInstalled().catch(() => false));
    },
    provide,
    async stop() {
      isStopped = true;
      await running?.end(END_LIMIT_MS);
      await providing;
    },
  };
}
