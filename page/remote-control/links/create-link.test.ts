/*
 * Plays through a sign-out that falls between the request for a link and the cloud's answer. The
 * link then exists in the cloud but has no user here, so createLink must revoke it rather than
 * list it.
 */
import { expect, test, vi } from 'vitest';
import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { setBridgeReady } from '../desktop/readiness.ts';
import { linkStore } from './active-links.ts';
import { createLink } from './create-link.ts';

test('a link that is created while its user signs out is revoked', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('localStorage', memoryStorage());
  vi.spyOn(toast, 'success').mockReturnValue('');
  vi.spyOn(buildSettings, 'isRemoteControlAndPluginImportEnabled', 'get').mockReturnValue(true);
  // Holds the answer back until the test gives it, which leaves time to sign out in between.
  const creating = heldAnswer();
  const services = startServices({
    'POST /api/v1/remote-control/sessions': () => creating.promise,
    'DELETE /api/v1/remote-control/sessions/{sessionId}': {},
  });
  authStore.setState({ token: 't', user_id: 1 });
  const space = { id: 's', name: 'Garden', sourceType: 'blank', status: 'active' };
  spaceStore.setState({ activeSpaceId: 's', spaces: { s: space } } as never);
  setBridgeReady(true);
  const created = createLink();
  // Signing out any earlier would miss the case: the request has to be on its way first.
  await vi.waitFor(() =>
    expect(services.requestsTo('POST /api/v1/remote-control/sessions')).toHaveLength(1),
  );

  getAuthStore().logout();
  const url = 'http://cloud.test/remote-control/session/l#t=secret';
  creating.give({ session_id: 'l', url, expires_at: new Date(Date.now() + 60_000).toISOString() });
  await created;
  expect(services.requestsTo('DELETE /api/v1/remote-control/sessions/l')).toHaveLength(1);
  // The link has a minute left, so a failed revocation would have kept it in linksToRevoke. The
  // empty list shows that it went through.
  expect(linkStore.getState()).toMatchObject({
    activeRemoteControlSessions: [],
    linksToRevoke: [],
  });
});
