export { fetchMemoryEntries } from './memory-api.ts';

export const loadMemoryCenter = () => import('./memory-center.tsx');
