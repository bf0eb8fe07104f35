import type { AccountId } from '#api/user.ts';
import type { PageRequests } from '#host/platform/index.ts';
import type { Service, ServiceContext } from '#host/services/service.ts';
import { createAcceptedPaths } from './accepted-paths.ts';
import { convertInWorker } from './documents/index.ts';
import { fileManagerOperations } from './file-manager.ts';
import { createGrantedPaths } from './granted-paths.ts';
import { createLocalFileServer } from './local-file-server.ts';
import { outputFileOperations, provideFolders } from './output-files.ts';
import { createPickedFiles, type DialogWindow } from './picked-files.ts';
import { previewOperations } from './previews.ts';
import { workspaceFileOperations } from './workspace-files.ts';

export interface FilesOptions {
  /** The folder of the application's own page. */
  appFolder: string;
  pageOrigin: string;
  /** The bundle of `documents/worker.ts`. */
  documentScript: URL;
  /** Returns who is signed in. */
  account(): AccountId;
  /** Returns null when the window is closed. */
  window(): DialogWindow | null;
}

export interface FilesService extends Service {
  findLocalFile: PageRequests['findLocalFile'];
  /** Call when the page learns the path of a file that the user dropped. */
  fileDropped(path: string): void;
  /** Forgets what was dropped on the previous page. */
  pageLoaded(): void;
}

/** Gives the page access to the user's files, within limits. */
export function createFiles(
  { folders, log }: ServiceContext,
  { appFolder, pageOrigin, documentScript, account, window }: FilesOptions,
): FilesService {
  const granted = createGrantedPaths(folders.grantedPaths, log);
  const accepted = createAcceptedPaths({ appFolder, granted });
  const server = createLocalFileServer({ accepted, pageOrigin, log });
  const picked = createPickedFiles({
    accepted,
    attachments: folders.attachments,
    account,
    log,
    window,
  });
  const convertDocument = (type: string, content: Buffer) =>
    convertInWorker(documentScript, type, content);

  return {
    operations: {
      async 'declare-preview-roots'(paths) {
        await provideFolders(paths, folders.output);
        return { success: true, roots: await accepted.declareRoots(paths) };
      },
      ...picked.operations,
      ...previewOperations({ accepted, log, convertDocument }),
      ...workspaceFileOperations(accepted, log),
      ...outputFileOperations({ accepted, folders, log }),
      ...fileManagerOperations(accepted, log),
    },
    findLocalFile: server.find,
    fileDropped: picked.fileDropped,
    pageLoaded: picked.pageLoaded,
    stop: server.stop,
  };
}
