import { stat } from 'node:fs/promises';
import { release, type as systemType } from 'node:os';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import type { AccountId } from '#api/user.ts';
import type { CancellableResult } from '#bridge/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { AppWindow } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { texts } from '#host/texts/index.ts';
import { zip } from './archive.ts';
import { readMasked } from './secrets-in-logs.ts';
import { createTaskLogs } from './task-logs.ts';
import { createTaskLogUpload } from './upload.ts';

interface LogsOptions {
  version: string;
  /** Returns who is signed in. */
  account(): AccountId;
  window(): Pick<AppWindow, 'chooseSavePath'> | null;
  /** Hosts with ports, and where requests to them go instead. */
  detours?: Record<string, string>;
}

type Saved = CancellableResult<{ savedPath: string }>;

/** Exports logs for the user and for support. */
export function createLogs(
  { folders, log }: Pick<ServiceContext, 'folders' | 'log'>,
  { version, account, window, detours }: LogsOptions,
): Service {
  const taskLogs = createTaskLogs(folders, account);

  /** Returns the older file first. */
  async function logFiles(): Promise<string[]> {
    const files = [`${folders.log}.1`, folders.log];
    const sizes = await Promise.all(files.map((file) => stat(file).catch(() => null)));
    return files.filter((_, index) => sizes[index]?.isFile());
  }

  async function save(title: string, fileName: string, content: () => Readable): Promise<Saved> {
    const savedPath = await window()?.chooseSavePath({ title, action: texts.save, fileName });
    if (!savedPath) return { success: false, canceled: true, error: 'Export cancelled' };
    await writeWholeFile(savedPath, content());
    return { success: true, savedPath };
  }

  async function exportLog(kind = 'quelix', email = ''): Promise<Saved> {
    if (kind === 'zarno') {
      const entries = await taskLogs.all(email);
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
      'upload-log': createTaskLogUpload({ folders, log, taskLogs }, detours),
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
