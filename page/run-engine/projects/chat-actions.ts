/*
 * Creates a session's chat store on first demand, returns that same one from then on, and opens or
 * selects tasks in it.
 */
import type { ChatStore } from '../chat/chat-state.ts';
import { createChatStore } from '../chat/chat-store.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import {
  changeProject,
  findProject,
  type ProjectChatActions,
  type ProjectStoreApi,
} from './project-state.ts';

export function projectChatActions(store: ProjectStoreApi): ProjectChatActions {
  const { getState: get } = store;
  return {
    createChatStore(projectId) {
      const project = findProject(store, projectId);
      // An existing chat is returned as it is, because replacing it would lose its tasks.
      if (!project || project.chat) return project?.chat ?? null;
      return changeProject(store, project, { chat: createChatStore() }).chat;
    },
    appendInitChatStore(projectId, taskId) {
      const chatStore = get().createChatStore(projectId);
      if (!chatStore) return null;
      const { tasks, create, setActiveTaskId } = chatStore.getState();
      // An unknown or absent id leads to a new task; the id that `create` returns is the one to
      // use.
      if (!taskId || !tasks[taskId]) return { taskId: create(taskId), chatStore };
      setActiveTaskId(taskId);
      return { taskId, chatStore };
    },
    // Without an id, the active session counts.
    getActiveChatStore: (projectId) =>
      get().projects[projectId ?? get().activeProjectId ?? '']?.chat ?? null,
  };
}

/** The task that the chat shows. */
export function activeTaskOf(chat: ChatStore | null): ChatTask | undefined {
  const { tasks = {}, activeTaskId = null } = chat?.getState() ?? {};
  return tasks[activeTaskId ?? ''];
}
