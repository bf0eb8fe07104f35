import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { resolveCloudBaseUrl } from '#page/foundation/requests/cloud.ts';

/** Sends the log of the user's own run to the cloud. Failures are only logged. */
export async function uploadTaskLog(taskId: string, startType?: string): Promise<void> {
  // Playbacks have no log of their own.
  if (startType) return;
  try {
    const { desktopApi } = getHost();
    const { email, token } = getAuthStore();
    if (!desktopApi || !email || !token) return;
    await desktopApi.uploadLog(email, taskId, await resolveCloudBaseUrl(), token);
  } catch (error) {
    console.error('Failed to upload log:', error);
  }
}
