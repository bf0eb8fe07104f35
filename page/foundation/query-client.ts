import { QueryClient } from '@tanstack/react-query';

/** The one cache of server data, also for code outside components. */
export const queryClient = new QueryClient({
  // Without the internet, the services of this computer still answer.
  defaultOptions: { queries: { networkMode: 'always' } },
});
