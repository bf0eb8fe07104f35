import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { settings } from '#page/foundation/settings.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/** The links lead to the website, which opens them in the application. */
export const canShareTasks = settings.websiteBaseUrl !== '';

export async function copyTaskShareLink(taskId: string): Promise<void> {
  try {
    const { share_token: token } = await cloudPost('/api/v1/chat/share', { task_id: taskId });
    const website = settings.websiteBaseUrl.replace(/\/$/, '');
    await navigator.clipboard.writeText(`${website}/download?share_token=${token}__${taskId}`);
    toast.success(translate('chat.share-link-copied'));
  } catch (error) {
    console.error('Failed to share task:', error);
    toast.error(translate('chat.share-link-failed'));
  }
}
