export { LiveRuns } from './live-runs.ts';
export { type HydrationState, IDLE_HYDRATION, ProjectHydration } from './project-hydration.ts';
