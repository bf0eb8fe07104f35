import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { userMessage } from '#page/run-engine/chat/task/task.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { hasModel } from '../chat/composer/send-draft.ts';
import { showError } from '../show-error.ts';

/** Plays back a shared task. Its link has the form "{token}__{task id}". */
export async function replaySharedTask(projectId: string, link: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  if (!chat || !hasModel()) return;
  const end = link.indexOf('__');
  const [shareToken, taskId] = end < 0 ? ['', ''] : [link.slice(0, end), link.slice(end + 2)];
  try {
    if (!taskId) throw new Error(translate('chat.replay-data-unavailable'));
    // Throws if the token would lead to another address.
    const info = at('/api/v1/chat/share/info/{shareToken}', { shareToken });
    chat.create(taskId, 'share');
    chat.updateTask(taskId, { hasMessages: true });
    const question = await cloudGet(info).then(
      (answer) => answer.question,
      () => '',
    );
    if (!question) return;
    const [shown = ''] = question.split('|');
    chat.addMessage(taskId, userMessage(shown));
    await chat.startTask(taskId, { type: 'share', shareToken, delay: 0.1, projectId });
    chat.setActiveTaskId(taskId);
    await chat.handleConfirmTask(projectId, taskId, 'share');
  } catch (error) {
    console.error('Failed to start shared task:', error);
    showError(error, translate('layout.failed-to-start-task'));
  }
}
