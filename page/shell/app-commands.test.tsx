// @vitest-environment jsdom
import { MemoryRouter } from 'react-router';
import { expect, test } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { useAppCommand } from '#page/foundation/app-command.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { showComponents } from '#page/testing/components.ts';
import { AppCommandProvider } from './app-commands.tsx';

/**
 * Stands for any screen that gives a command through the context.
 */
function Menu() {
  const dispatch = useAppCommand();
  return (
    <button type="button" onClick={() => dispatch('toggle-workspace-sidebar')}>
      Hide
    </button>
  );
}

test('a command acts before whatever the user does next', async () => {
  // The sidebar command needs a token, and also the path '/', where `MemoryRouter` starts by
  // default.
  authStore.setState({ token: 't' });
  await showComponents().render(
    <MemoryRouter>
      <AppCommandProvider>
        <Menu />
      </AppCommandProvider>
    </MemoryRouter>,
  );
  // The provider has asked for them before.
  await import('./app-command-effects.ts');
  // Nothing is awaited between the click and the check: with the effects loaded, `dispatch` must
  // reach the store within the click itself. An `await` on that path would make this fail.
  document.querySelector('button')?.click();
  expect(getPageTabStore().workspaceSidebarHidden).toBe(true);
});
