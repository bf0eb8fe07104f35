export { chooseFiles } from '../composer/attachments/choose-files.ts';
export { useModelReadiness } from '../composer/models/model-readiness.ts';
export { ChatBox } from './chat-box.tsx';
export { ChatHeader } from './chat-header.tsx';
export { useSkillPrompt } from './page-address.ts';
export { useActiveTask } from './use-active-task.ts';
