export { ChatBox } from './chat-box.tsx';
export { ChatHeader } from './chat-header.tsx';
export { chooseFiles } from './choose-files.ts';
export { useModelReadiness } from './model-readiness.ts';
export { useSkillPrompt } from './page-address.ts';
export { useActiveTask } from './use-active-task.ts';
