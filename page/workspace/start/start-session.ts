import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { generateId } from '#page/foundation/ids.ts';
import { noticeMovingOn } from '#page/foundation/moving-on.ts';
import { probeLocalHealth } from '#page/foundation/requests/backend-health.ts';
import { createProjectInSpace, type NewSession } from '#page/foundation/spaces/create-session.ts';
import { isLegacySpace, isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { nameAfter } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { isStartTab } from '#page/foundation/tabs/workspace-tab.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { onTaskKept } from '#page/run-engine/chat/index.ts';
import { deleteSession, renameSession } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { requireModel } from '../chat/composer/send-draft.ts';
import {
  changeDraft,
  getDraft,
  isWritten,
  joinWritten,
  takeDraft,
  wordsOf,
} from '../drafts/session-drafts.ts';
import {
  changeStartDraft,
  clearSentStartDraft,
  endStarting,
  getStartDraft,
  startPlace,
} from '../drafts/start-draft.ts';
import { showError } from '../show-error.ts';

/**
 * Starts a session in a Space with what the user has written there. By now they may be elsewhere, which
 * `hasMovedOn` tells: they stay there, and find the session in the list.
 */
export async function startSession(
  mode: SessionMode,
  spaceId = getSpaceStore().activeSpaceId,
  hasMovedOn = noticeMovingOn(),
): Promise<void> {
  const place = startPlace(spaceId);
  const draft = getStartDraft(place);
  if (!isWritten(draft) || !requireModel() || draft.isStarting) return;
  const question = wordsOf(draft).trim();
  // The next user must neither send this message nor hear of it.
  const hasLeft = noticeLeaving();
  // The cloud has it already if the page was reloaded, or the answer was lost, during the first try.
  const { projectId = generateId() } = draft;
  changeStartDraft({ isStarting: true, projectId }, place);
  try {
    const { composerThinkingEffort: thinkingEffort } = getProjectStore();
    const name = nameAfter(question);
    const isCreated = await createSession(spaceId, {
      id: projectId,
      name,
      mode,
      setActive: false,
      metadata: {
        createdFrom: 'workspace_direct_chat',
        ...(thinkingEffort && { thinkingEffort }),
      },
    });
    if (!isCreated) return;
    // The message may have been changed since the first try.
    if (draft.projectId) renameSession(projectId, name);
    await handOverDraft({ projectId, question, mode, place, hasMovedOn });
  } catch (error) {
    console.error('Failed to start task:', error);
    if (!hasLeft()) showError(error, translate('chat.task-admission-failed'));
  } finally {
    // By now the next message may be on its way from there.
    if (!hasLeft() && getStartDraft(place).projectId === projectId) endStarting(place);
  }
}

/**
 * Creates a session in the Space. If that can't have any, tells the user and returns null. Also
 * returns null if the user has left meanwhile.
 */
export async function createSession(
  spaceId: string | null,
  session: Omit<NewSession, 'spaceId' | 'workdirMode'>,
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

function isAtStart(place: string): boolean {
  return place === startPlace() && isStartTab(getPageTabStore().activeWorkspaceTab);
}

interface Handover {
  projectId: string;
  question: string;
  mode: SessionMode;
  place: string;
  hasMovedOn: () => boolean;
}

/**
 * Starts the session's first task. The draft stays until the session itself keeps the message. Then the start
 * composer is free for the next one, though on a slow cloud the task may take long to begin.
 */
async function handOverDraft({ projectId, question, mode, place, hasMovedOn }: Handover) {
  const hasLeft = noticeLeaving();
  const draft = getStartDraft(place);
  let hasLeftSession: (() => boolean) | undefined;
  let isKept = false;
  const showSession = () => {
    if (hasLeft() || isKept) return;
    isKept = true;
    const { typedMeanwhile } = getStartDraft(place);
    clearSentStartDraft(draft, place);
    const isElsewhere = hasMovedOn();
    // Whoever has asked for yet another session, or has a menu open, still sees the start composer.
    if (isElsewhere && isAtStart(place)) changeStartDraft({ text: typedMeanwhile }, place);
    else if (typedMeanwhile) changeDraft(projectId, { text: typedMeanwhile });
    if (isElsewhere) return;
    getProjectStore().setActiveProject(projectId);
    getPageTabStore().setActiveWorkspaceTab('project');
    hasLeftSession = noticeMovingOn();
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
    // Behind the message comes what the user has written in the session since.
    const returned = joinWritten(draft, getDraft(projectId));
    const atStart = getStartDraft(place);
    if (isKept && atStart.isStarting) {
      // From there the next message is on its way, so this one waits in its own session.
      changeDraft(projectId, returned);
      throw error;
    }
    takeDraft(projectId);
    const since = isKept ? atStart : { text: '', files: atStart.files };
    changeStartDraft({ ...joinWritten(returned, since), projectId: undefined }, place);
    if (!isKept) endStarting(place);
    if (hasLeftSession?.() === false) getPageTabStore().setActiveWorkspaceTab('workforce');
    // Nothing has run in it, and the next try creates another. If it stays, it shows what happened.
    void deleteSession(projectId).catch(() => {});
    throw error;
  }
  showSession();
}
