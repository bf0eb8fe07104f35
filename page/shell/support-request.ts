import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import type { Host } from '#page/foundation/host.tsx';

export interface BugReport {
  title: string;
  description: string;
  steps: string;
  /** Version and operating system; empty in an ordinary browser. */
  system: string;
}

/**
 * Saves what the developers need to see and opens a new issue for it. False when nothing was saved:
 * an issue without it would be of no use.
 */
export async function reportBug({ desktopApi }: Host, report: BugReport): Promise<boolean> {
  const { description, steps } = report;
  if (desktopApi) {
    const saved = await desktopApi.exportDiagnostics({ description, steps }).catch(asFailure);
    if (!saved.success) return false;
  }
  const { issueReportPage } = buildSettings;
  if (issueReportPage) window.open(newIssueAddress(issueReportPage, report), '_blank', 'noopener');
  else if (!desktopApi) saveAsText(report);
  return true;
}

export type LogKind = 'quelix' | 'zarno';
export type SavedLog = { path: string } | 'empty' | 'cancelled' | 'failed';

export async function saveLog({ desktopApi }: Host, kind: LogKind): Promise<SavedLog> {
  if (!desktopApi) return 'failed';
  const saving =
    kind === 'zarno'
      ? desktopApi.exportLog('zarno', getAuthStore().email ?? undefined)
      : desktopApi.exportLog();
  const saved = await saving.catch(asFailure);
  if (saved.success) return { path: saved.savedPath };
  if ('canceled' in saved) return 'cancelled';
  return saved.error === 'no log file' ? 'empty' : 'failed';
}

function asFailure(error: Error) {
  console.error('Could not save a file for support:', error);
  return { success: false as const, error: error.message };
}

function newIssueAddress(page: string, report: BugReport): string {
  const address = new URL(page);
  address.searchParams.set('title', report.title);
  address.searchParams.set('body', textOf(report));
  return address.href;
}

function textOf({ description, steps, system }: BugReport): string {
  return [description, steps, system].filter(Boolean).join('\n\n');
}

/** In a browser, where no issue page is set either: the user can still send it. */
function saveAsText(report: BugReport): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([textOf(report)], { type: 'text/plain' }));
  link.download = 'quelix-bug-report.txt';
  link.click();
  URL.revokeObjectURL(link.href);
}
