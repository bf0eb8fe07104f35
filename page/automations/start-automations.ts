import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { reportExecutionsToCloud } from './runs/report-executions.ts';

/** Runs the automations of whoever is signed in. Call once when the page starts. */
export function startAutomations(): void {
  reportExecutionsToCloud();
  let token: string | null = null;
  let stop = () => {};

  function follow(): void {
    const { token: current } = getAuthStore();
    if (current === token) return;
    token = current;
    stop();
    stop = () => {};
    if (!current) return;
    // The first screen doesn't need it.
    import('./runs/execution-subscription.ts').then(
      ({ subscribeToExecutions }) => {
        if (token === current) stop = subscribeToExecutions(current);
      },
      (error) => console.error('Failed to load what runs automations:', error),
    );
  }
  authStore.subscribe(follow);
  follow();
}
