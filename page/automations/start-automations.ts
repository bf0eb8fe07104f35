import { authStore, getAuthStore } from '#page/foundation/account/auth-store.ts';
import { onRunReport } from '#page/run-engine/reports.ts';
import { deleteTriggersOf } from './runs/delete-with-sessions.ts';
import { reportExecutionsToCloud } from './runs/report-executions.ts';

/** Runs the signed-in user's automations. Call this once when the page starts. */
export function startAutomations(): void {
  reportExecutionsToCloud();
  onRunReport('sessionsDeleted', deleteTriggersOf);
  let token: string | null = null;
  let stop = () => {};

  function follow(): void {
    const { token: current } = getAuthStore();
    if (current === token) return;
    token = current;
    stop();
    stop = () => {};
    if (!current) return;
    // Loaded late, because the first screen doesn't need it.
    import('./runs/execution-subscription.ts').then(
      ({ subscribeToExecutions }) => {
        if (token === current) stop = subscribeToExecutions(current);
      },
      (error) => console.error('Failed to load the code that runs automations:', error),
    );
  }
  authStore.subscribe(follow);
  follow();
}
