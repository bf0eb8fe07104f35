/*
 * Keeps one navigation lead for a project id in the project store. One part writes leads that
 * differ from the known ones; the other subscribes to the store, follows the chat of each project
 * that has one, and writes a new lead when the active task object changes. Those writes notify the
 * same store subscription again, which then returns at once because projects is still the same
 * object.
 */
import type { ChatStore } from '../chat/chat-state.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { activeTaskOf } from './chat-actions.ts';
import type { NavLeadActions, ProjectStoreApi } from './project-state.ts';
import { isSameNavLead, type NavLead, navLeadForTask } from './session-status.ts';

export function navLeadActions({ getState: get, setState: set }: ProjectStoreApi): NavLeadActions {
  function store(leads: [string, NavLead][]): void {
    const { navLeadByProjectId: known } = get();
    const changed = leads.filter(([id, lead]) => !isSameNavLead(known[id], lead));
    if (changed.length === 0) return;
    set({ navLeadByProjectId: { ...known, ...Object.fromEntries(changed) } });
  }
  return {
    setProjectNavLead: (projectId, lead) => store([[projectId, lead]]),
    // A project with a chat is left out of the bulk write, because followChat derives its lead
    // from the live task.
    setProjectNavLeads: (leads) =>
      store(Object.entries(leads).filter(([id]) => !get().projects[id]?.chat)),
  };
}

interface Watch {
  chat: ChatStore;
  stop(): void;
}

/** Updates the lead of every open session when its chat changes. */
export function followChatsForNavLeads(store: ProjectStoreApi): void {
  const navLeadSubscriptions = new Map<string, Watch>();
  let seen = store.getState().projects;

  store.subscribe(() => {
    const { projects } = store.getState();
    if (projects === seen) return;
    seen = projects;
    for (const id of navLeadSubscriptions.keys()) if (!projects[id]) stopFollowing(id);
    for (const [id, { chat }] of Object.entries(projects)) {
      // A chat store replaced under the same id is followed anew, after the old subscription is
      // stopped.
      if (!chat || navLeadSubscriptions.get(id)?.chat === chat) continue;
      stopFollowing(id);
      navLeadSubscriptions.set(id, { chat, stop: followChat(id, chat) });
    }
  });

  function stopFollowing(projectId: string): void {
    navLeadSubscriptions.get(projectId)?.stop();
    navLeadSubscriptions.delete(projectId);
  }

  function followChat(projectId: string, chat: ChatStore): () => void {
    let shown: ChatTask | undefined;
    function syncProjectNavLead(): void {
      const task = activeTaskOf(chat);
      const { historyLoadingProjectIds, setProjectNavLead } = store.getState();
      // While its history is replayed, a session seems to start and end many times.
      if (!task || task === shown || historyLoadingProjectIds[projectId]) return;
      // Set after the loading check, so a task passed over during loading still gets its lead at
      // the next change.
      shown = task;
      setProjectNavLead(projectId, navLeadForTask(task));
    }
    syncProjectNavLead();
    return chat.subscribe(syncProjectNavLead);
  }
}
