import { open, readdir, stat } from 'node:fs/promises';
import { release, type as systemType } from 'node:os';
import { basename, join } from 'node:path';
import { Readable } from 'node:stream';
import { userFolderName } from '#api/folder-names.ts';
import type { CancellableResult } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { AppWindow } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { texts } from '#host/texts/index.ts';
import { type ArchiveEntry, entriesOf, zip } from './archive.ts';
import { maskSecrets } from './mask-secrets.ts';
import { createTaskLogUpload } from './upload.ts';

interface LogsOptions {
  version: string;
  window(): Pick<AppWindow, 'chooseSavePath'> | null;
  /** Hosts, with their ports, that are to be looked for elsewhere. */
  detours?: Record<string, string>;
}

type Saved = CancellableResult<{ savedPath: string }>;

/** Exports logs for the user and for support. */
export function createLogs(
  { folders, log }: Pick<ServiceContext, 'folders' | 'log'>,
  { version, window, detours }: LogsOptions,
): Service {
  /** Returns the older file first. */
  async function logFiles(): Promise<string[]> {
    const files = [`${folders.log}.1`, folders.log];
    const sizes = await Promise.all(files.map((file) => stat(file).catch(() => null)));
    return files.filter((_, index) => sizes[index]?.isFile());
  }

  async function taskLogs(email: string): Promise<ArchiveEntry[]> {
    const folder = join(folders.settings, userFolderName(email));
    const found = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const tasks = found.filter((entry) => entry.isDirectory() && entry.name.startsWith('task_'));
    const entries = await Promise.all(tasks.map(({ name }) => entriesOf(join(folder, name))));
    return entries.flat();
  }

  async function save(title: string, fileName: string, content: () => Readable): Promise<Saved> {
    const savedPath = await window()?.chooseSavePath({ title, action: texts.save, fileName });
    if (!savedPath) return { success: false, canceled: true, error: 'Export cancelled' };
    await writeWholeFile(savedPath, content());
    return { success: true, savedPath };
  }

  async function exportLog(kind = 'quelix', email = ''): Promise<Saved> {
    if (kind === 'zarno') {
      const entries = await taskLogs(email);
      if (entries.length === 0) return failure('no log file');
      return save(texts.exportTaskLogs, 'quelix-task-logs.zip', () => zip(entries));
    }
    const files = await logFiles();
    if (files.length === 0) return failure('no log file');
    return save(texts.exportLog, basename(folders.log), () => readMasked(files));
  }

  async function exportDiagnostics(report: { description: string; steps: string }): Promise<Saved> {
    const files = await logFiles();
    const text = describeProblem(report, version);
    const entries = [{ name: 'bug_report.txt', open: () => Readable.from([text]) }];
    if (files.length > 0) {
      entries.push({ name: basename(folders.log), open: () => readMasked(files) });
    }
    return save(texts.saveDiagnostics, 'quelix-diagnostics.zip', () => zip(entries));
  }

  return {
    operations: {
      'export-log': (kind, email) => exportLog(kind, email).catch(reportFailure),
      'export-diagnostics': (report) => exportDiagnostics(report).catch(reportFailure),
      'upload-log': createTaskLogUpload({ folders, log }, detours),
    },
  };

  function reportFailure(error: Error): Saved {
    log.error(`Failed to export log: ${error.message}`);
    return failure(error.message);
  }
}

function failure(error: string) {
  return { success: false, error } as const;
}

function readMasked(files: string[]): Readable {
  async function* lines() {
    for (const path of files) {
      const file = await open(path);
      try {
        for await (const line of file.readLines()) yield `${maskSecrets(line)}\n`;
      } finally {
        await file.close();
      }
    }
  }
  return Readable.from(lines());
}

function describeProblem(report: { description: string; steps: string }, version: string): string {
  return `Description:
${report.description}

Steps to reproduce:
${report.steps || '-'}

Version: ${version}
System: ${systemType()} ${release()}
Architecture: ${process.arch}
`;
}
