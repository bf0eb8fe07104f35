export { handOver, isFormerVersionWaiting, reportToFormerVersion } from './hand-over.ts';
export { createUpdates, type InstalledVersion } from './updates.ts';
