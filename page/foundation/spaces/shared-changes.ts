import { openTabChannel } from '../tab-channel.ts';
import type { Space } from './space-records.ts';

/** What the user does to Spaces and sessions in one tab shows in the others. */
type SharedChange =
  | { kind: 'space-changed'; space: Space }
  | { kind: 'space-deleted'; spaceId: string }
  | { kind: 'session-created'; space: Space }
  | { kind: 'session-renamed'; projectId: string; name: string }
  | { kind: 'session-set'; projectId: string; metadata: Record<string, unknown>; time?: string }
  | { kind: 'session-deleted'; projectId: string };

let listener: ((change: SharedChange) => void) | undefined;
const channel = openTabChannel<SharedChange>('spaces', (change) => listener?.(change));

/** Call once. */
export function onSharedChange(listen: (change: SharedChange) => void): void {
  listener = listen;
}

/** Call when the cloud has taken the change. */
export function shareChange(change: SharedChange): void {
  channel.post(change);
}
