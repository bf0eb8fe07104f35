export { activeTaskOf } from './chat-actions.ts';
export { unloadTasksAbove } from './old-tasks.ts';
export {
  getProjectStore,
  projectStore,
  startProjects,
  useActiveChat,
  useProjectStore,
} from './project-store.ts';
export { isWrittenHere } from './project-types.ts';
export { localAttachment } from './queue-actions.ts';
export {
  type NavLead,
  type NavLeadKind,
  navLeadForTask,
  needsUserAttention,
  resolveSessionNavLead,
} from './session-status.ts';
export { showSpace } from './show-space.ts';
