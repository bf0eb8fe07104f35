/*
 * Turns files from dialogs, drops and pastes into paths that the page may use, by granting each of
 * them in the accepted paths. Files that already lie among the pasted ones are copied first when
 * they are picked or dropped again. Dropped paths depend on an order of calls: the host reports a
 * drop, then the page asks for it, and loading a page forgets all earlier drops. Cancelled dialogs
 * come back as results, while dropping and pasting report failures in the result instead of
 * throwing.
 */
import { randomUUID } from 'node:crypto';
import { copyFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { AccountId } from '#api/user.ts';
import type { HostOperations } from '#bridge/contract.ts';
import type { PickedFile, SelectFileOptions } from '#bridge/records.ts';
import { accountFolderName, PASTED_PREFIX, pastedFileName } from '#disk/folder-names.ts';
import { isInside } from '#disk/inside.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { Log } from '#host/log.ts';
import type { AppWindow } from '#host/platform/index.ts';
import { ToldError, texts } from '#host/texts/index.ts';
import type { AcceptedPaths } from './accepted-paths.ts';
import { reportFailure } from './ipc-result.ts';

export type DialogWindow = Pick<AppWindow, 'ask' | 'chooseFiles' | 'chooseFolder'>;

interface PickedFilesOptions {
  accepted: AcceptedPaths;
  /** The folder for pasted files, which has one for each account. */
  attachments: string;
  /**
   * Called for each paste, so that a file goes to the folder of the account that is current at
   * that moment.
   */
  account(): AccountId;
  log: Log;
  /** Returns null when the window is closed. */
  window(): DialogWindow | null;
}

/** Takes files that the user picks in a dialog, drops on the page or pastes. */
export function createPickedFiles(options: PickedFilesOptions) {
  const { accepted, attachments, account, log, window } = options;
  /** Paths dropped since the page was loaded, so that the page can't make one up. */
  const dropped = new Set<string>();

  // Looks up the window for each dialog, since it may have been closed since the last one.
  function dialogs(): DialogWindow {
    const open = window();
    if (!open) throw new Error('The window was closed');
    return open;
  }

  async function chooseFolder(title: string): Promise<string[]> {
    const folder = await dialogs().chooseFolder({ title, action: texts.select });
    return folder === null ? [] : [folder];
  }

  async function choosePaths(options: SelectFileOptions): Promise<string[]> {
    const { title, filters = [] } = options;
    const { properties = ['openFile', 'multiSelections'] } = options;
    // Choosing a folder takes precedence: filters and multiple selection are ignored then.
    if (properties.includes('openDirectory')) return chooseFolder(title ?? texts.chooseFolder);
    const extensions = filters.flatMap((filter) => filter.extensions);
    // The filters are merged into one list, and a single "*" lifts the restriction: "png" in one
    // filter and "*" in another let the user choose any file.
    const hasFilter = extensions.length > 0 && !extensions.includes('*');
    const paths = await dialogs().chooseFiles({
      title: title ?? texts.chooseFiles,
      action: texts.select,
      ...(hasFilter && { extensions }),
      multiple: properties.includes('multiSelections'),
    });
    return paths ?? [];
  }

  /**
   * A pasted file is deleted with the draft or session that it belongs to, so any other gets a copy.
   */
  async function copyIfPasted(path: string): Promise<string> {
    // Without an attachments folder nothing has been pasted yet, so the path is returned as it is.
    // A chosen file that doesn't exist still fails in the next line.
    const pasted = await realpath(attachments).catch(() => null);
    const original = await realpath(path);
    if (pasted === null || !isInside(pasted, original)) return path;
    // The copy lies beside the original. Its old prefix is removed first, or prefixes would pile
    // up with each copy.
    const copy = join(dirname(original), withPrefix(nameOf(original)));
    await copyFile(original, copy);
    return copy;
  }

  async function takeDropped(path: string): Promise<PickedFile> {
    const own = await copyIfPasted(path);
    return { filePath: await accepted.grant(own), fileName: nameOf(own) };
  }

  const operations: HostOperations = {
    async 'select-file'(options = {}) {
      // Copying comes before granting, so that the page gets access to the copy and not to the
      // original. One path that fails rejects the whole selection, unlike with dropped files.
      const paths = await Promise.all((await choosePaths(options)).map(copyIfPasted));
      if (paths.length === 0) return { success: false, canceled: true };
      // The method is passed on without its object and also receives the index and array from
      // `map`, so it must depend on neither `this` nor a second argument.
      await Promise.all(paths.map(accepted.grant));
      const files = paths.map((path) => ({ filePath: path, fileName: nameOf(path) }));
      return { success: true, files, fileCount: files.length };
    },

    'process-dropped-files': (files) =>
      reportFailure(
        async () => {
          // Paths that the host hasn't reported as dropped are left out without an error. Known
          // ones stay in the set, so the page can ask for them again until it is reloaded.
          const known = files.map(({ path }) => path).filter((path) => dropped.has(path));
          // A file that can't be taken doesn't hold back the others; only when none is left does
          // the operation fail.
          const taken = await Promise.allSettled(known.map(takeDropped));
          const found = taken.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
          if (found.length === 0) throw new ToldError('nothingDropped');
          return { files: found };
        },
        'dropFailed',
        (message) => log.error(`Failed to process dropped files: ${message}`),
      ),

    'save-pasted-file': (name, bytes) =>
      reportFailure(
        async () => {
          const fileName = pastedFileName(name || 'pasted-file');
          // The prefix exists only on disk and keeps two pastes of the same name apart. The page
          // gets the name without it.
          const path = join(attachments, accountFolderName(account()), withPrefix(fileName));
          await writeWholeFile(path, bytes);
          return { filePath: await accepted.grant(path), fileName };
        },
        'dropFailed',
        (message) => log.error(`Failed to save pasted file: ${message}`),
      ),

    async 'select-agent-plugin-source'() {
      const answer = await dialogs().ask({
        title: texts.importPlugin,
        message: texts.pluginSource,
        detail: texts.pluginSourceDetail,
        buttons: [texts.pluginFolder, texts.pluginArchive, texts.cancel],
      });
      // The answer is the index of the button: 0 is the folder, 1 the archive. Anything else
      // counts as cancelled.
      if (answer !== 0 && answer !== 1) return { canceled: true };
      const kind = answer === 0 ? 'directory' : 'archive';
      const chosen =
        kind === 'directory'
          ? await chooseFolder(texts.choosePluginFolder)
          : await dialogs().chooseFiles({
              title: texts.choosePluginArchive,
              action: texts.select,
              extensions: ['zip'],
              multiple: false,
            });
      // Exactly one path is accepted, so an empty or multiple choice ends like a cancelled one.
      const [given, ...others] = chosen ?? [];
      if (given === undefined || others.length > 0) return { canceled: true };

      // Resolves links first, so that the type check, the grant and the displayed name all concern
      // the actual target. A link named "a.zip" to a file with another extension is rejected.
      const path = await realpath(given);
      const stats = await stat(path);
      const fits =
        kind === 'directory'
          ? stats.isDirectory()
          : stats.isFile() && extname(path).toLowerCase() === '.zip';
      if (!fits) throw new Error('Selected Agent Plugin source has an invalid type');
      await accepted.grant(path);
      return {
        canceled: false,
        source_path: path,
        display_name: basename(path),
        source_kind: kind,
      };
    },
  };

  return {
    operations,
    fileDropped: (path: string) => void dropped.add(path),
    pageLoaded: () => dropped.clear(),
  };
}

/** Differs each time. */
function withPrefix(name: string): string {
  // Removes hyphens, colons and everything from the decimal point on. With the "T" replaced, eight
  // digits, a hyphen and six digits remain, in UTC. Names made within the same second differ by
  // their UUID.
  const time = new Date().toISOString().replace(/[-:]|\..*/g, '');
  return [time.replace('T', '-'), randomUUID(), name].join('-');
}

/**
 * Undoes `withPrefix`, so its format and `PASTED_PREFIX` must change together.
 */
function nameOf(path: string): string {
  return basename(path).replace(PASTED_PREFIX, '');
}
