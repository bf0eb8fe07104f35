export { endProcessTree, identify, type ProcessIdentity, stillRuns } from './process-tree.ts';
export { type Program, type RunningProgram, startProgram } from './program.ts';
export { createBackend } from './supervisor.ts';
