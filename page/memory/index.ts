// Sends what a reload has cut off.
import './scope-switches.ts';

export const loadMemoryCenter = () => import('./memory-center.tsx');
export const loadSpaceMemory = () => import('./space-memory.tsx');

/** How many tokens are left for the user's personal notes. */
export const measureMemoryLeft = async (userId: number) =>
  (await import('./memory-scopes.ts')).measureMemoryLeft(userId);
