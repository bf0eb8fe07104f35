import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { playSharedTask } from '#page/run-engine/chat/playback/play-steps.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { requireModel } from '../chat/composer/send-draft.ts';
import { showError } from '../show-error.ts';

/** Plays back a shared task. Its link has the form "{token}__{task id}". */
export async function replaySharedTask(projectId: string, link: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId);
  if (!chat || !requireModel(projectId)) return;
  const end = link.indexOf('__');
  const [shareToken, taskId] = end < 0 ? ['', ''] : [link.slice(0, end), link.slice(end + 2)];
  try {
    if (!taskId) throw new Error(translate('chat.replay-data-unavailable'));
    // Throws if the token would lead to another address.
    const info = at('/api/v1/chat/share/info/{shareToken}', { shareToken });
    const asked = await cloudGet(info).then(
      (answer) => answer.question,
      // The recording tells it too, or why there is none.
      () => '',
    );
    const [question = ''] = (asked ?? '').split('|');
    void playSharedTask(chat, { projectId, taskId, question }, shareToken);
  } catch (error) {
    console.error('Failed to start shared task:', error);
    showError(error, translate('layout.failed-to-start-task'));
  }
}
