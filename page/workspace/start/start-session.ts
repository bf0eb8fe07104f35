import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { probeLocalHealth } from '#page/foundation/requests/backend-health.ts';
import { createProjectInSpace, type NewSession } from '#page/foundation/spaces/create-session.ts';
import { isLegacySpace, isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { nameAfter } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { onTaskKept } from '#page/run-engine/chat/index.ts';
import { deleteSession, mergeAttachments } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { requireModel } from '../chat/composer/send-draft.ts';
import { isWritten, wordsOf } from '../drafts/session-drafts.ts';
import {
  changeStartDraft,
  clearSentStartDraft,
  getStartDraft,
  startPlace,
} from '../drafts/start-draft.ts';
import { showError } from '../show-error.ts';

/** Starts a session in a Space with what the user has written there. By now they may be in another one. */
export async function startSession(
  mode: SessionMode,
  spaceId = getSpaceStore().activeSpaceId,
): Promise<void> {
  const place = startPlace(spaceId);
  const draft = getStartDraft(place);
  if (!isWritten(draft) || !requireModel() || draft.isStarting) return;
  const question = wordsOf(draft).trim();
  // The next user must neither send this message nor hear of it.
  const hasLeft = noticeLeaving();
  const isStillHere = () => !spaceId || spaceId === getSpaceStore().activeSpaceId;
  changeStartDraft({ isStarting: true }, place);
  try {
    const { composerThinkingEffort: thinkingEffort } = getProjectStore();
    const projectId = await createSession(spaceId, {
      name: nameAfter(question),
      mode,
      setActive: false,
      metadata: {
        createdFrom: 'workspace_direct_chat',
        ...(thinkingEffort && { thinkingEffort }),
      },
    });
    if (!projectId) return;
    // This also remembers it as the last visited session.
    if (isStillHere()) getProjectStore().setActiveProject(projectId);
    await handOverDraft(projectId, question, mode, place);
  } catch (error) {
    console.error('Failed to start task:', error);
    if (hasLeft()) return;
    if (isStillHere()) getPageTabStore().setActiveWorkspaceTab('workforce');
    showError(error, translate('chat.task-admission-failed'));
  } finally {
    if (!hasLeft()) changeStartDraft({ isStarting: false }, place);
  }
}

/**
 * Creates a session in the Space. If that can't have any, tells the user and returns null. Also
 * returns null if the user has left meanwhile.
 */
export async function createSession(
  spaceId: string | null,
  session: Omit<NewSession, 'id' | 'spaceId' | 'workdirMode'>,
): Promise<string | null> {
  const hasLeft = noticeLeaving();
  // On a slow cloud, the Spaces may still be loading.
  if (!spaceId) await getSpaceStore().hydrateFromServer();
  const space = getSpaceStore().getSpaceById(spaceId ?? getSpaceStore().activeSpaceId);
  if (!space) {
    toast.error(translate('layout.spaces-create-failed'));
    return null;
  }
  if (isLegacySpace(space)) {
    toast.error(translate('layout.spaces-legacy-readonly-hint'));
    return null;
  }
  const workdirMode = await chooseWorkdirMode(space);
  if (hasLeft()) return null;
  const { projectId } = await createProjectInSpace({ ...session, spaceId: space.id, workdirMode });
  return hasLeft() ? null : projectId;
}

async function chooseWorkdirMode(space: Space): Promise<WorkdirMode | null> {
  // A new Space may not have its folder yet, and without one it wouldn't show the session's files.
  const folder = await scratchSpaceWorkspace(space.id);
  if (folder || isLocalFolderSpace(space)) return 'direct-write';
  // While the backend is away, nobody knows. The task asks again when it is back.
  return (await probeLocalHealth()) ? 'artifact-only' : null;
}

/** Starts the session's first task. The draft stays until the session itself keeps the message. */
async function handOverDraft(
  projectId: string,
  question: string,
  mode: SessionMode,
  place: string,
) {
  const hasLeft = noticeLeaving();
  changeStartDraft({ projectId }, place);
  const draft = getStartDraft(place);
  const showSession = () => {
    if (hasLeft() || !getStartDraft(place).projectId) return;
    clearSentStartDraft(draft, place);
    if (getProjectStore().activeProjectId !== projectId) return;
    getPageTabStore().setActiveWorkspaceTab('project');
  };
  try {
    const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
    if (!chat?.activeTaskId) throw new Error('No active Project chat available');
    // A new session comes with an unused task.
    const start = { preserveTaskId: true, question, projectId, sessionMode: mode };
    const attaches = structuredClone(draft.files);
    // A task that is kept also starts after a reload.
    const stop = onTaskKept((record) => {
      if (record.projectId === projectId) showSession();
    });
    await chat.startTask(chat.activeTaskId, { ...start, attaches }).finally(stop);
  } catch (error) {
    if (hasLeft()) return;
    const files = mergeAttachments(draft.files, getStartDraft(place).files);
    changeStartDraft({ text: draft.text, files, projectId: undefined }, place);
    // Nothing has run in it, and the next try creates another. If it stays, it shows what happened.
    await deleteSession(projectId).catch(() => {});
    throw error;
  }
  showSession();
}
