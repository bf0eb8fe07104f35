import { vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { startRunServices } from '#page/run-engine/chat/testing/run-services.ts';

/** Fake services for a user who has a model; `errors` collects the error messages shown. */
export function startPanelServices() {
  for (const method of ['log', 'warn', 'error', 'debug'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  const services = startRunServices();
  authStore.setState({ hasModelConfigured: true });
  const errors: string[] = [];
  vi.spyOn(toast, 'error').mockImplementation((text) => errors.push(String(text)));
  return { ...services, errors };
}

export type PanelServices = ReturnType<typeof startPanelServices>;
