import { getAuthStore } from './account/auth-store.ts';

/** Sends messages between the tabs of one user. */
export interface TabChannel<Message> {
  post(message: Message): void;
}

/** Calls the listener for what another tab has posted. */
export function openTabChannel<Message>(
  name: string,
  listener: (message: Message) => void,
): TabChannel<Message> {
  // In Node, an open channel would keep a test from ending.
  if (typeof BroadcastChannel === 'undefined' || typeof indexedDB === 'undefined') {
    return { post() {} };
  }
  const channel = openChannel(`quelix:${name}`);
  channel?.addEventListener('message', ({ data }: MessageEvent<[number | null, Message]>) => {
    const [userId, message] = data;
    if (userId === getAuthStore().user_id) listener(message);
  });
  return { post: (message) => channel?.postMessage([getAuthStore().user_id, message]) };
}

/** Returns null in browsers that keep nothing for this page, because the user has forbidden it. */
function openChannel(name: string): BroadcastChannel | null {
  try {
    return new BroadcastChannel(name);
  } catch {
    return null;
  }
}
