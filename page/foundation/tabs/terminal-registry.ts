import type { DesktopApi } from '#bridge/contract.ts';
import type { TerminalOptions } from '#bridge/records.ts';
import { translate } from '../texts/translation.ts';

/** UTF-16 code units of output kept for each terminal. */
const TERMINAL_BUFFER_LIMIT = 1_000_000;

/** A program that is told of two sizes at once sees only the second one. */
const REDRAW_MS = 100;

export interface TerminalStatus {
  created: boolean;
  exited: boolean;
  exitCode: number | null;
  error: string | null;
}

/**
 * The page's side of a shell that runs in the host. It outlives the views that show it: a view that
 * comes back reads the output so far and goes on listening.
 */
interface TerminalEntry {
  status: TerminalStatus;
  chunks: string[];
  bufferCodeUnits: number;
  dataListeners: Set<(chunk: string) => void>;
  stateListeners: Set<() => void>;
  createPromise: Promise<TerminalStatus> | null;
  /** Columns and rows of the view that shows it. */
  size?: [number, number];
}

const NOT_CREATED: TerminalStatus = { created: false, exited: false, exitCode: null, error: null };

const entries = new Map<string, TerminalEntry>();
let listensToHost = false;

export function subscribeTerminalData(id: string, listener: (chunk: string) => void): () => void {
  const { dataListeners } = entryOf(id);
  dataListeners.add(listener);
  return () => void dataListeners.delete(listener);
}

export function subscribeTerminalStatus(id: string, listener: () => void): () => void {
  const { stateListeners } = entryOf(id);
  stateListeners.add(listener);
  return () => void stateListeners.delete(listener);
}

export function readTerminalBuffer(id: string): string {
  return entries.get(id)?.chunks.join('') ?? '';
}

/** Returns the same object until something changes. */
export function getTerminalStatus(id: string): TerminalStatus {
  return entries.get(id)?.status ?? NOT_CREATED;
}

export function sendTerminalInput(desktopApi: DesktopApi, id: string, data: string): void {
  desktopApi.terminalInput(id, data);
}

export function resizeTerminal(
  desktopApi: DesktopApi,
  id: string,
  cols: number,
  rows: number,
): void {
  entryOf(id).size = [cols, rows];
  desktopApi.terminalResize(id, cols, rows);
}

/** Starts the shell unless it is running. Never fails: errors are shown in the status. */
export function ensureTerminalCreated(
  desktopApi: DesktopApi,
  options: TerminalOptions,
): Promise<TerminalStatus> {
  listenToHost(desktopApi);
  const entry = entryOf(options.id);
  if (entry.status.created && !entry.status.exited) return Promise.resolve(entry.status);
  if (entry.createPromise) return entry.createPromise;

  const creation = createShell(desktopApi, options, entry).then((status) => {
    // Closed or restarted in the meantime: this answer belongs to the old shell.
    if (entries.get(options.id) !== entry || entry.createPromise !== creation) return status;
    entry.createPromise = null;
    setStatus(entry, status.error ? { ...entry.status, error: status.error } : status);
    return entry.status;
  });
  entry.createPromise = creation;
  return creation;
}

async function createShell(
  desktopApi: DesktopApi,
  options: TerminalOptions,
  entry: TerminalEntry,
): Promise<TerminalStatus> {
  const failure = (message: string | undefined) => ({
    ...NOT_CREATED,
    error: message || translate('layout.shell-start-failed'),
  });
  try {
    const answer = await desktopApi.terminalCreate(options);
    if (answer.success && answer.existing) {
      // Contains what has arrived meanwhile, too.
      forgetOutput(entry);
      appendOutput(entry, answer.output ?? '');
      redraw(desktopApi, options);
    }
    return answer.success ? { ...NOT_CREATED, created: true } : failure(answer.error);
  } catch (error) {
    return failure(error instanceof Error ? error.message : undefined);
  }
}

/**
 * The page was reloaded, and the latest output may be only a part of what a program has drawn, such as an
 * editor. It draws everything again when its size changes.
 */
function redraw(desktopApi: DesktopApi, { id, cols = 80, rows = 24 }: TerminalOptions): void {
  desktopApi.terminalResize(id, cols, rows - 1);
  setTimeout(() => {
    const [lastCols, lastRows] = entries.get(id)?.size ?? [cols, rows];
    desktopApi.terminalResize(id, lastCols, lastRows);
  }, REDRAW_MS);
}

/**
 * Ends the shell so that the next creation starts a new one; its views keep listening. False when
 * the host refuses.
 */
export async function resetTerminal(desktopApi: DesktopApi, id: string): Promise<boolean> {
  try {
    await desktopApi.terminalDispose(id);
  } catch {
    return false;
  }
  const entry = entryOf(id);
  entry.createPromise = null;
  forgetOutput(entry);
  setStatus(entry, NOT_CREATED);
  return true;
}

/** For a terminal whose tab is closed for good. */
export function disposeTerminalEntry(desktopApi: DesktopApi | undefined, id: string): void {
  entries.delete(id);
  desktopApi
    ?.terminalDispose(id)
    .catch((error) => console.warn('Could not end the shell of a closed terminal:', error));
}

function entryOf(id: string): TerminalEntry {
  const known = entries.get(id);
  if (known) return known;
  const entry: TerminalEntry = {
    status: NOT_CREATED,
    chunks: [],
    bufferCodeUnits: 0,
    dataListeners: new Set(),
    stateListeners: new Set(),
    createPromise: null,
  };
  entries.set(id, entry);
  return entry;
}

function setStatus(entry: TerminalEntry, status: TerminalStatus): void {
  entry.status = status;
  for (const listener of entry.stateListeners) listener();
}

/** One pair of listeners serves all terminals for the page's life. */
function listenToHost(desktopApi: DesktopApi): void {
  if (listensToHost) return;
  listensToHost = true;
  desktopApi.onTerminalData(({ id, data }) => {
    const entry = entries.get(id);
    if (!entry) return;
    appendOutput(entry, data);
    for (const listener of entry.dataListeners) listener(data);
  });
  desktopApi.onTerminalExit(({ id, exitCode }) => {
    const entry = entries.get(id);
    if (entry) setStatus(entry, { ...entry.status, exited: true, exitCode });
  });
}

function forgetOutput(entry: TerminalEntry): void {
  entry.chunks = [];
  entry.bufferCodeUnits = 0;
}

function appendOutput(entry: TerminalEntry, chunk: string): void {
  entry.chunks.push(chunk);
  entry.bufferCodeUnits += chunk.length;
  while (entry.bufferCodeUnits > TERMINAL_BUFFER_LIMIT && entry.chunks.length > 1) {
    entry.bufferCodeUnits -= entry.chunks.shift()?.length ?? 0;
  }
}
