/*
 * Checks how reportBug and saveLog turn the desktop API's answers into results, with mocked
 * exports and a stubbed window. Each test sets an answer, calls the function and compares the
 * result, and the report tests also look at whether an issue page was opened. The mocks and the
 * build settings are shared by all tests, so the hooks reset them around each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi } from '#bridge/contract.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { reportBug, type SavedLog, saveLog } from './support-request.ts';

const REPORT = { title: 'A bug', description: 'It broke & fell', steps: '', system: 'Version 1' };
const exportDiagnostics = vi.fn<DesktopApi['exportDiagnostics']>();
const exportLog = vi.fn<DesktopApi['exportLog']>();
const host = { desktopApi: { exportDiagnostics, exportLog } as unknown as DesktopApi };
const open = vi.fn();

beforeEach(() => {
  // Calls of open recorded by an earlier test would otherwise fail the checks that it was not
  // called.
  vi.clearAllMocks();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('window', { open });
  buildSettings.issueReportPage = 'https://issues.example/new?labels=bug';
});
afterEach(() => {
  vi.unstubAllGlobals();
  buildSettings.issueReportPage = '';
});

const SAVED = { success: true, savedPath: '/tmp/d.zip' } as const;
const CANCELLED = { success: false, canceled: true } as const;

test('an issue opens with the report when the diagnostics are saved', async () => {
  exportDiagnostics.mockResolvedValue(SAVED);
  expect(await reportBug(host, REPORT)).toBe(true);
  const address = new URL(open.mock.calls[0]?.[0]);
  expect(address.origin).toBe('https://issues.example');
  // The label comes from the page's own query and must survive the adding of title and body. The
  // ampersand must come back as text, not split the query, and the empty steps must leave no extra
  // gap between description and system.
  expect(Object.fromEntries(address.searchParams)).toEqual({
    labels: 'bug',
    title: 'A bug',
    body: 'It broke & fell\n\nVersion 1',
  });
});

// Each row holds a function, so its answer is set inside the test, after beforeEach has cleared
// the mocks.
test.each([
  ['cancelled', () => exportDiagnostics.mockResolvedValue(CANCELLED)],
  ['failed', () => exportDiagnostics.mockResolvedValue({ success: false, error: 'disk full' })],
  ['unanswered', () => exportDiagnostics.mockRejectedValue(new Error('gone'))],
])('no issue opens when saving was %s', async (_how, answer) => {
  answer();
  expect(await reportBug(host, REPORT)).toBe(false);
  expect(open).not.toHaveBeenCalled();
});

test('without an issue page the diagnostics are still saved', async () => {
  buildSettings.issueReportPage = '';
  exportDiagnostics.mockResolvedValue(SAVED);
  expect(await reportBug(host, REPORT)).toBe(true);
  expect(open).not.toHaveBeenCalled();
});

test.each<[Awaited<ReturnType<DesktopApi['exportLog']>>, SavedLog]>([
  [{ success: true, savedPath: '/tmp/a.log' }, { path: '/tmp/a.log' }],
  [CANCELLED, 'cancelled'],
  [{ success: false, error: 'no log file' }, 'empty'],
  [{ success: false, error: 'disk full' }, 'failed'],
])('the answer %j to saving a log reads %j', async (answer, expected) => {
  exportLog.mockResolvedValue(answer);
  expect(await saveLog(host, 'quelix')).toEqual(expected);
});
