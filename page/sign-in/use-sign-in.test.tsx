// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { getAuthStore, type SignIn } from '#page/foundation/account/auth-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { useSignIn } from './use-sign-in.ts';

/**
 * The mocked onProviderReturn stores the hook's callback here, so the test can hand over sign-ins
 * itself. It must be hoisted because vi.mock's factory is moved above the imports.
 */
const provider = vi.hoisted(() => ({ open: (_: Promise<SignIn>) => {} }));
vi.mock('./provider-sign-in.ts', () => ({
  onProviderReturn: (_: object, open: typeof provider.open) => {
    provider.open = open;
    return () => {};
  },
}));

function SignInState() {
  const { isRunning } = useSignIn();
  return isRunning ? 'Logging in' : 'Login';
}

test('the awaited sign-in is not lost because a stray link is being refused', async () => {
  const { render, run } = showComponents();
  await render(<SignInState />);
  const stray = heldAnswer<SignIn>();
  await run(() => provider.open(stray.promise));
  expect(document.body.textContent).toBe('Logging in');
  // The second sign-in arrives while the first is still held, so it has to wait. Once the stray
  // one is refused, the waiting one runs and its token 't' is stored.
  await run(() => {
    provider.open(Promise.resolve({ token: 't', username: null, email: 'ann@example.test' }));
    stray.refuse();
  });
  expect(getAuthStore().token).toBe('t');
});
