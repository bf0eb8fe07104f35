export { outsideBackendProgram } from './outside-backend.ts';
export { createRuntimes } from './runtimes.ts';
