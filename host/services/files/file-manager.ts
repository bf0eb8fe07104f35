/*
 * Lets the page open files, show them in their folder or hand them to an editor. Each path first
 * goes through the accepted paths, where the operation names the grounds on which it may be
 * accepted. What is found there is then checked by kind and name, to decide between opening it and
 * merely showing it. Failures become results through the shared reporting function instead of
 * reaching the page as exceptions.
 */
import { stat } from 'node:fs/promises';
import { extname, isAbsolute, sep } from 'node:path';
import type { HostOperations } from '#bridge/contract.ts';
import type { IpcResult } from '#bridge/records.ts';
import type { Log } from '#host/log.ts';
import { openAddress, openPath, showInFolder } from '#host/platform/index.ts';
import { ToldError } from '#host/texts/index.ts';
import { type AcceptedPaths, RefusedPath } from './accepted-paths.ts';
import { reportFailure } from './ipc-result.ts';

/** Types that some system runs, or that make it run something else, when they are opened. */
const EXECUTABLE = new Set(
  `app appimage bat cmd com command cpl desktop exe hta jar jse lnk msi pif ps1 run scr sh terminal
  vbe vbs wsf`.split(/\s+/),
);

type By = Parameters<AcceptedPaths['find']>[1];

/** Opens files in the system's programs. Never runs a file made by an agent. */
export function fileManagerOperations(accepted: AcceptedPaths, log: Log): HostOperations {
  async function find(path: string, by: By): Promise<string> {
    // The declared type doesn't bind a caller at run time, so the value is checked before
    // isAbsolute, which throws a less telling error for anything but a string.
    if (typeof path !== 'string' || !isAbsolute(path)) throw new Error('Invalid local path');
    try {
      return await accepted.find(path, by);
    } catch (error) {
      // Refusals are translated into texts for the user; other errors pass unchanged to the
      // caller's failure report.
      if (!(error instanceof RefusedPath)) throw error;
      const isMissing = error.reason === 'missing';
      throw new ToldError(isMissing ? 'pathMissing' : 'pathOutside');
    }
  }

  function reveal(path: string, by: By): Promise<IpcResult> {
    return reportFailure(
      async () => {
        const place = await find(path, by);
        const stats = await stat(place);
        // Sockets, pipes and devices end here.
        if (!stats.isFile() && !stats.isDirectory()) throw new ToldError('pathUnsupported');
        // On macOS, applications are folders.
        if (stats.isFile() || hasExecutableName(place)) await showInFolder(place);
        else await openPath(place);
        return {};
      },
      'revealFailed',
      (message) => log.error(`Reveal in folder failed ${message}`),
    );
  }

  return {
    'reveal-local-path': (path) => reveal(path, ['roots']),

    'reveal-in-folder': (path) => reveal(path, ['roots', 'granted', 'listed']),

    async 'open-in-ide'(path, editor) {
      if (editor === 'system') return reveal(path, ['roots']);
      // The name becomes the scheme of the address below, so a free choice would let the page
      // start whatever program is registered for a scheme.
      if (editor !== 'vscode' && editor !== 'cursor') {
        return { success: false, error: 'Unsupported editor' };
      }
      return reportFailure(async () => {
        const place = await find(path, ['roots']);
        await openAddress(`${editor}://file/${encodeSegments(place)}`);
        return {};
      }, 'editorFailed');
    },

    'open-local-file': (path) =>
      reportFailure(async () => {
        const place = await find(path, ['roots', 'granted', 'listed']);
        const stats = await stat(place);
        // For folders, the execute bit has another meaning.
        if (hasExecutableName(place) || (stats.isFile() && (stats.mode & 0o111) !== 0)) {
          // The user still gets to see the program in its folder, but the page is told that it was
          // not opened.
          await showInFolder(place);
          throw new ToldError('programNotOpened');
        }
        // A folder gets this far unless its name ends like a program's, because its execute bits
        // are not looked at.
        if (!stats.isFile()) throw new ToldError('pathNoFile');
        await openPath(place);
        return {};
      }, 'openFailed'),
  };
}

function hasExecutableName(path: string): boolean {
  // "Setup.EXE" gives "exe". A name without an extension gives an empty string, which is not in
  // the set.
  const extension = extname(path).slice(1).toLowerCase();
  // Windows runs scripts; other systems open them in an editor.
  return EXECUTABLE.has(extension) || (extension === 'js' && process.platform === 'win32');
}

/** Such as "C:/My%20files/a.txt". */
function encodeSegments(path: string): string {
  // An absolute path on Linux or macOS starts with an empty segment. It is dropped because the
  // caller's address already has the slash.
  const segments = path.split(sep).filter((segment) => segment !== '');
  return segments
    .map((segment) => (/^[a-z]:$/i.test(segment) ? segment : encodeURIComponent(segment)))
    .join('/');
}
