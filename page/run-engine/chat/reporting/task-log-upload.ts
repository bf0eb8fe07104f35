import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudBaseUrl } from '#page/foundation/requests/cloud.ts';

/** Sends the log of the user's own run to the cloud. Failures are only logged. */
export async function uploadTaskLog(taskId: string): Promise<void> {
  try {
    const { desktopApi } = getHost();
    const { email, token } = getAuthStore();
    if (!desktopApi || !email || !token) return;
    await desktopApi.uploadLog(email, taskId, cloudBaseUrl(), token);
  } catch (error) {
    console.error('Failed to upload log:', error);
  }
}
