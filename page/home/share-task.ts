/*
 * Gets a share token for a task from the cloud and copies a website link that carries it.
 */
import { websitePage } from '#page/foundation/build-settings.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/** The links lead to the website, which opens them in the application. */
const DOWNLOAD_PAGE = websitePage('/download');
/**
 * copyTaskShareLink relies on this being true: with a null page its link would start with the word
 * "null".
 */
export const canShareTasks = DOWNLOAD_PAGE !== null;

/**
 * Token "abc" and task "7" end the link with `?share_token=abc__7`. A failed request and a refused
 * clipboard lead to the same notice.
 */
export async function copyTaskShareLink(taskId: string): Promise<void> {
  try {
    const { share_token: token } = await cloudPost('/api/v1/chat/share', { task_id: taskId });
    await navigator.clipboard.writeText(`${DOWNLOAD_PAGE}?share_token=${token}__${taskId}`);
    toast.success(translate('chat.share-link-copied'));
  } catch (error) {
    console.error('Failed to share task:', error);
    toast.error(translate('chat.share-link-failed'));
  }
}
