// @vitest-environment jsdom
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { getAuthStore, type SignIn } from '#page/foundation/account/auth-store.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { useSignIn } from './use-sign-in.ts';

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
  const root = createRoot(document.body);
  root.render(<SignInState />);
  await vi.waitFor(() => expect(document.body.textContent).toBe('Login'));
  const stray = heldAnswer<SignIn>();
  provider.open(stray.promise);
  await vi.waitFor(() => expect(document.body.textContent).toBe('Logging in'));
  provider.open(Promise.resolve({ token: 't', username: null, email: 'ann@example.test' }));
  stray.refuse();
  await vi.waitFor(() => expect(getAuthStore().token).toBe('t'));
  root.unmount();
});
