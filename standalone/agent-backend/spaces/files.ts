/*
 * Answers requests about files: it stores and removes uploads, tells which paths are gone, lists
 * the folder of a Space or session, and answers with a single file from it. Listing and streaming
 * read the same query fields, so each listed file gets a URL that repeats the listing's query and
 * adds its own relative path. The stream route resolves that path again.
 */
import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import type { ProjectFile, ProjectFilesQuery } from '#api/backend.ts';
import { answerWithFile } from '../../http/files.ts';
import { Refused, requiredFile, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import { listUsersFiles } from '../list-files.ts';
import type { FollowUps } from '../runs/follow-ups.ts';
import type { RunStore } from '../runs/run-store.ts';
import type { Uploads } from './uploads.ts';
import { findFolder, userOf, type Workspaces } from './workspaces.ts';

const MOST_LISTED_FILES = 100_000;

export function fileRoutes(
  workspaces: Workspaces,
  runs: RunStore,
  followUps: FollowUps,
  uploads: Uploads,
): BackendRoutes {
  return {
    // Without the desktop window, the page doesn't know paths. It uses the returned id as one.
    'POST /files': async ({ body, caller }) => {
      const file = requiredFile(body);
      return { file_id: await uploads.store(file, caller), filename: file.name };
    },
    'DELETE /files': async ({ body, caller }) => {
      // Files that a run or a follow-up refers to stay on disk. If `a` and `b` are sent and a run
      // has `a` attached, only `b` is removed.
      const sent = new Set([...runs.attachments(), ...followUps.attachments()]);
      const unsent = requiredPaths(body).filter((path) => !sent.has(path));
      // Without the second argument, remove would accept files from the uploads of every account.
      await uploads.remove(unsent, uploads.folderOf(caller));
      return {};
    },
    'POST /files/missing': ({ body }) => ({
      paths: requiredPaths(body).filter((path) => !existsSync(path)),
    }),
    'GET /files': async ({ query }) => {
      const given = filesQuery(query);
      const folder = workspaces.filesFolder(given);
      // The one of a session may still be missing, but that of a Space may be on an unplugged disk.
      if (given.space_id && folder === workspaces.rootOf(given.space_id, given)) {
        // Called only for its refusal: a folder that doesn't resolve or isn't a directory ends in
        // a 403. For an unbound Space, rootOf gives null while filesFolder falls back to the
        // output folder, so the two differ and this is skipped.
        await findFolder(folder);
      }
      const { files, unlisted } = await listUsersFiles(folder, MOST_LISTED_FILES);
      // On macOS, the user may have refused access to it.
      if (unlisted.has('')) throw new Refused(403, say('This folder cannot be reached.'));
      return [...files].map(([relativePath, { size, modifiedAt }]): ProjectFile => {
        // For `docs/a.txt`, the search ends in `path=docs%2Fa.txt`. The other fields must stay,
        // because findFile needs them to arrive at the same folder.
        const search = new URLSearchParams({ ...query, path: relativePath });
        return {
          filename: basename(relativePath),
          url: `/files/stream?${search}`,
          relativePath,
          size,
          modifiedAt,
          supportsRanges: true,
        };
      });
    },
    'GET /files/changes': ({ query }) => runs.manifest(requiredText(query, 'task_id')),
    'GET /files/stream': async ({ query, request }) =>
      answerWithFile(
        request,
        await workspaces.findFile(filesQuery(query), requiredText(query, 'path')),
      ),
  };
}

function requiredPaths({ paths }: { paths?: unknown }): string[] {
  // An empty list passes, and then nothing is removed or reported. A single entry that isn't a
  // string refuses the whole list.
  if (Array.isArray(paths) && paths.every((path) => typeof path === 'string')) return paths;
  throw new Refused(422, 'paths is missing');
}

/**
 * The email and project are required because the output folder's path is built from both. A Space
 * may be left out, and then that folder is the one used.
 */
function filesQuery(query: { [Key in keyof ProjectFilesQuery]?: string }): ProjectFilesQuery {
  return {
    ...userOf(query),
    project_id: requiredText(query, 'project_id'),
    space_id: query.space_id,
  };
}
