import { QueryClient } from '@tanstack/react-query';

/** The one cache of server data, also for code outside components. */
export const queryClient = new QueryClient();
