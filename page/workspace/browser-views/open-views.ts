import { useStore } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { useShallow } from 'zustand/react/shallow';
import { createStore } from 'zustand/vanilla';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import type { AgentWebview, TaskAgent } from '#page/run-engine/chat/index.ts';

/** A page that an agent has open in one of the application's own browsers. */
export interface OpenView extends AgentWebview {
  taskId: string;
  agentId: string;
}

interface OpenViews {
  views: OpenView[];
  /** The one that the user controls. */
  takenId: string | null;
}

/** The pages outlast a reload of this one, but not the application. */
const openViews = createStore<OpenViews>()(
  persist((): OpenViews => ({ views: [], takenId: null }), {
    name: 'quelix:agent-views',
    storage: createJSONStorage(() => sessionStorage),
    partialize: ({ views }) => ({ views: views.map((view) => ({ ...view, img: '' })) }),
  }),
);

export const getOpenViews = openViews.getState;

export function putView(view: OpenView): void {
  openViews.setState(({ views }) => ({
    views: [...views.filter(({ id }) => id !== view.id), view],
  }));
}

export function changeView(viewId: string, change: Partial<OpenView>): void {
  openViews.setState(({ views }) => ({
    views: views.map((view) => (view.id === viewId ? { ...view, ...change } : view)),
  }));
}

export function forgetView(viewId: string): void {
  openViews.setState(({ views }) => ({ views: views.filter(({ id }) => id !== viewId) }));
}

export function setTakenView(takenId: string | null): void {
  openViews.setState({ takenId });
}

const NO_VIEWS: AgentWebview[] = [];

/** The pages that an agent has open, or those that were recorded in a task played back. */
export function useAgentViews(
  taskId: string | undefined,
  { agent_id, activeWebviewIds: recorded = NO_VIEWS }: TaskAgent,
): { views: AgentWebview[]; areOpen: boolean } {
  const open = useStore(
    openViews,
    useShallow(({ views }) =>
      views.filter((view) => view.taskId === taskId && view.agentId === agent_id),
    ),
  );
  const areOpen = open.length > 0;
  return { views: areOpen ? open : recorded, areOpen };
}

registerUserCache(() => openViews.setState({ views: [], takenId: null }));
