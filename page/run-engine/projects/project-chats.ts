/*
 * Finds, creates and selects the chats within a session. `createChatStore` settles which chat is
 * active, and `appendInitChatStore` builds on it to put a task into that chat. The getters only
 * read: they fall back to another chat if the wanted one is missing, but never change which one is
 * active.
 */
import { generateId } from '#page/foundation/ids.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { createChatStore } from '../chat/chat-store.ts';
import {
  changeProject,
  findProject,
  type ProjectChatActions,
  type ProjectStoreApi,
} from './project-state.ts';
import type { ProjectRuntime } from './project-types.ts';

export function projectChatActions(store: ProjectStoreApi): ProjectChatActions {
  const { getState: get } = store;
  return {
    createChatStore(projectId) {
      const project = findProject(store, projectId);
      if (!project) return null;
      const chatId = chatIdToReuse(project) ?? generateId();
      // The active chat exists already, so the store isn't written and no listener is called.
      if (chatId === project.activeChatId) return chatId;
      const { chatStores, chatStoreTimestamps } = project;
      // A reused chat only becomes active and keeps its timestamp; a chat store and a time are
      // added just for a new id.
      changeProject(store, project, {
        activeChatId: chatId,
        ...(!chatStores[chatId] && {
          chatStores: { ...chatStores, [chatId]: createChatStore() },
          chatStoreTimestamps: { ...chatStoreTimestamps, [chatId]: Date.now() },
        }),
      });
      return chatId;
    },

    appendInitChatStore(projectId, taskId) {
      if (!projectId) {
        console.warn('No active project found to appendNewChatStore');
        return null;
      }
      // Must run before the next line, which would find no chat in a session that has none yet.
      get().createChatStore(projectId);
      const chatStore = get().getActiveChatStore(projectId);
      if (!chatStore) return null;
      const { tasks, create, setActiveTaskId } = chatStore.getState();
      // A given id that the chat doesn't know is passed on to `create`, so asking again with it
      // finds the same task.
      if (!taskId || !tasks[taskId]) return { taskId: create(taskId), chatStore };
      setActiveTaskId(taskId);
      return { taskId, chatStore };
    },

    setActiveChatStore(projectId, chatId) {
      const project = findProject(store, projectId);
      if (!project || project.activeChatId === chatId) return;
      if (project.chatStores[chatId]) changeProject(store, project, { activeChatId: chatId });
      else console.warn(`Chat ${chatId} not found in project ${projectId}`);
    },

    getChatStore(projectId, chatId) {
      const project = get().projects[projectId ?? get().activeProjectId ?? ''];
      // An unknown chat id gives the active chat, not null.
      return project?.chatStores[chatId ?? ''] ?? activeChatOf(project);
    },
    getActiveChatStore: (projectId) =>
      activeChatOf(get().projects[projectId ?? get().activeProjectId ?? '']),
    getAllChatStores(projectId) {
      // Oldest first. A chat without a time counts as 0: with times `{ a: 200 }`, chats a and b
      // come out as b, a.
      const { chatStores = {}, chatStoreTimestamps: times = {} } = get().projects[projectId] ?? {};
      return Object.entries(chatStores)
        .map(([chatId, chatStore]) => ({ chatId, chatStore }))
        .sort((one, other) => (times[one.chatId] ?? 0) - (times[other.chatId] ?? 0));
    },
  };
}

export function activeChatOf(project: ProjectRuntime | undefined): ChatStore | null {
  if (!project) return null;
  const { chatStores, activeChatId } = project;
  return chatStores[activeChatId ?? ''] ?? Object.values(chatStores)[0] ?? null;
}

/**
 * Prefers the active chat, then the oldest; undefined means that the session has no chat. Here a
 * chat without a time counts as being as old as the session.
 */
function chatIdToReuse(project: ProjectRuntime): string | undefined {
  const { chatStores, chatStoreTimestamps, activeChatId, createdAt } = project;
  if (activeChatId && chatStores[activeChatId]) return activeChatId;
  const age = (chatId: string) => chatStoreTimestamps[chatId] ?? createdAt;
  return Object.keys(chatStores).sort((one, other) => age(one) - age(other))[0];
}
