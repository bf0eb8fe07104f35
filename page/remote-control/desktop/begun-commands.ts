import { readKeptList } from '#page/foundation/kept-text.ts';

const KEY = 'quelix:remote-commands-begun:v1';
const MOST = 200;

/**
 * Call this right before the command is carried out, because the page may close before it can report the
 * outcome.
 */
export function markAsBegun(commandId: string): void {
  try {
    localStorage.setItem(KEY, JSON.stringify([...readKeptList(KEY), commandId].slice(-MOST)));
  } catch (error) {
    console.error('[RemoteControlBridge] Could not note a command that begins', error);
  }
}

/** Whether any page of this desktop has begun to carry it out. */
export function hasBegun(commandId: string): boolean {
  return readKeptList(KEY).includes(commandId);
}
