export const loadMemoryCenter = () => import('./memory-center.tsx');
export const loadSpaceMemory = () => import('./space-memory.tsx');

/** In tokens, of what the user can keep about themselves. */
export const measureMemoryLeft = async (userId: number) =>
  (await import('./memory-scopes.ts')).measureMemoryLeft(userId);
