/*
 * Ties one kind of session setting to the general handling of choices, with the project's metadata
 * in the cloud as the place where it is kept. The caller says how a value is taken from the
 * metadata and put back; finding the Space, reading, saving and resuming are the same for each
 * kind.
 */
import type { CloudProject } from '#api/cloud.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import {
  proxyFetchSpaceProjects,
  proxyUpdateSpaceProject,
} from '#page/foundation/spaces/spaces-api.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getNotices } from '../chat/neighbours.ts';

type Metadata = Record<string, unknown>;

interface SessionChoice<Value> {
  isKept?: boolean;
  valueOf(metadata: Metadata): Value;
  metadataOf(value: Value): Metadata;
}

/** For what the user chooses for a session, and the cloud keeps in its metadata. */
export function openSessionChoices<Value>(kind: string, choice: SessionChoice<Value>) {
  // Looked up at each call, so a request uses the Space that the index names at that moment.
  const spaceOf = (projectId: string) => getSpaceStore().projectIdIndex[projectId] ?? '';
  return openChoices<Value, Partial<CloudProject>>(`session ${kind}`, {
    isKept: choice.isKept,
    async read(projectId) {
      const listed = await proxyFetchSpaceProjects(spaceOf(projectId));
      // Undefined if the Space no longer lists the project.
      return listed.find(({ id }) => id === projectId);
    },
    valueOf: ({ metadata }) => choice.valueOf(metadata ?? {}),
    save: (projectId, value) =>
      proxyUpdateSpaceProject(spaceOf(projectId), projectId, {
        metadata: choice.metadataOf(value),
      }),
    onResumed(projectId, error) {
      if (error) getNotices().error(translate('setting.save-failed'));
      // Runs after a failure as well as a success, and isn't awaited.
      void getSpaceStore().syncProjectsAnew(spaceOf(projectId));
    },
  });
}
