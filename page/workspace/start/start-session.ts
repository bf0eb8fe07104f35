import type { SessionMode } from '#api/backend.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { createProjectInSpace } from '#page/foundation/spaces/new-session.ts';
import { isLegacySpace, isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { deleteSession } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { onTaskKept } from '#page/run-engine/transcript/task-records.ts';
import { changeStartDraft, getStartDraft } from '../drafts/start-draft.ts';
import { showError } from '../show-error.ts';

const NAME_MAX = 120;

/**
 * Starts a session with what the user has written. The text is kept until the task has been sent.
 */
export async function startSession(mode: SessionMode): Promise<void> {
  const { text, files, isStarting } = getStartDraft();
  const question = text.trim() || (files.length > 0 && translate('chat.attachment-only-message'));
  if (!question) return;
  if (!getAuthStore().hasModelConfigured) {
    toast.error(translate('layout.please-select-model-first'));
    openSettingsSection('models');
    return;
  }
  if (isStarting) return;
  changeStartDraft({ isStarting: true });
  try {
    // On a slow cloud, the Spaces may still be loading.
    if (!getSpaceStore().activeSpaceId) await getSpaceStore().hydrateFromServer();
    const space = getSpaceStore().getActiveSpace();
    if (!space) {
      toast.error(translate('layout.spaces-create-failed'));
      return;
    }
    if (isLegacySpace(space)) {
      toast.error(translate('layout.spaces-legacy-readonly-hint'));
      return;
    }
    const { composerThinkingEffort: thinkingEffort } = getProjectStore();
    const { projectId } = await createProjectInSpace({
      spaceId: space.id,
      name: question.slice(0, NAME_MAX),
      mode,
      workdirMode: isLocalFolderSpace(space) ? 'direct-write' : 'artifact-only',
      metadata: {
        createdFrom: 'workspace_direct_chat',
        ...(thinkingEffort && { thinkingEffort }),
      },
    });
    // This also remembers it as the last visited session.
    getProjectStore().setActiveProject(projectId);
    changeStartDraft({ projectId });
    const { text, files } = getStartDraft();
    const showSession = () => {
      if (!getStartDraft().projectId) return;
      changeStartDraft({ text: '', files: [], projectId: undefined });
      getPageTabStore().setActiveWorkspaceTab('project');
    };
    // From then on the session has the words, and begins after a reload too.
    const stop = onTaskKept((record) => {
      if (record.projectId === projectId) showSession();
    });
    await startFirstTask(projectId, question, mode)
      .finally(stop)
      .catch(async (error) => {
        changeStartDraft({ text, files, projectId: undefined });
        // Nothing has run in it, and the next try begins another. Kept, it says what happened.
        await deleteSession(projectId).catch(() => {});
        throw error;
      });
    showSession();
  } catch (error) {
    console.error('Failed to start task:', error);
    getPageTabStore().setActiveWorkspaceTab('workforce');
    showError(error, translate('layout.failed-to-start-task'));
  } finally {
    changeStartDraft({ isStarting: false });
  }
}

async function startFirstTask(projectId: string, question: string, sessionMode: SessionMode) {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  if (!chat?.activeTaskId) throw new Error('No active Project chat available');
  // A new session comes with an unused task.
  await chat.startTask(chat.activeTaskId, {
    preserveTaskId: true,
    question,
    attaches: structuredClone(getStartDraft().files),
    projectId,
    sessionMode,
  });
}
