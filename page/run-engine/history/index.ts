export { type HydrationState, IDLE_HYDRATION, ProjectHydration } from './project-hydration.ts';
