import { isUserOccupied, noticeMovingOn, noticeTyping } from '#page/foundation/moving-on.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { playSharedTask } from '#page/run-engine/play-shared-task.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { requireModel } from '../chat/composer/send-draft.ts';
import { showError } from '../show-error.ts';
import { createSession } from '../start/start-session.ts';

/**
 * Plays back a shared task, in a session of its own: the open one may have agents at work, which the user
 * must be able to stop. The link has the form "{token}__{task id}".
 */
export async function replaySharedTask(link: string): Promise<void> {
  if (!requireModel()) return;
  const hasMovedOn = noticeMovingOn();
  const hasTyped = noticeTyping();
  const [, shareToken = '', recordedId] = /^(.*?)__(.+)$/.exec(link) ?? [];
  try {
    if (!recordedId) throw new Error(translate('chat.replay-data-unavailable'));
    // Throws if the token would lead to another address.
    const info = at('/api/v1/chat/share/info/{shareToken}', { shareToken });
    const { question: asked } = await cloudGet(info).catch((error) => {
      if (isNotFound(error)) throw error;
      // The recording tells it too.
      return { question: '' };
    });
    const [question = ''] = (asked ?? '').split('|');
    // Unnamed until the user writes in it, it isn't listed after a reload.
    const projectId = await createSession(getSpaceStore().activeSpaceId, {
      metadata: { createdFrom: 'shared_task' },
      setActive: false,
    });
    if (!projectId) return;
    const chat = getProjectStore().getActiveChatStore(projectId);
    // A new session comes with an unused task.
    const taskId = chat?.getState().activeTaskId;
    if (!chat || !taskId) return;
    void playSharedTask(chat, { projectId, taskId, question }, { shareToken, recordedId });
    // Or is writing a message, of which the rest would land in the new session.
    if (hasMovedOn() || (hasTyped() && isUserOccupied())) return;
    // Only now, because an empty session is left at once.
    getProjectStore().setActiveProject(projectId);
    getPageTabStore().setActiveWorkspaceTab('project');
  } catch (error) {
    console.error('Failed to start shared task:', error);
    showError(error, translate('layout.failed-to-start-task'));
  }
}
