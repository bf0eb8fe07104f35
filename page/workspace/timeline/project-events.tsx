import {
  createContext,
  type ReactNode,
  useContext,
  useDeferredValue,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { getProjectEventStore, type ProjectEventSnapshot } from '#page/run-engine/events/index.ts';
import {
  type HydrationState,
  IDLE_HYDRATION,
  ProjectHydration,
} from '#page/run-engine/history/index.ts';
import { follow } from '../chat/messages/list/use-throttled.ts';

interface ProjectEvents {
  projectId: string | null;
  hydration: HydrationState;
}

const ProjectEventContext = createContext<ProjectEvents>({
  projectId: null,
  hydration: IDLE_HYDRATION,
});

/** Which session is shown, and how the loading of its history goes. */
export function useProjectEvents(): ProjectEvents {
  return useContext(ProjectEventContext);
}

/** For screens that show older runs too. */
export function useAllRuns(areWanted = true): void {
  const { hydration } = useProjectEvents();
  useEffect(() => {
    if (areWanted) hydration.loadAll();
  }, [areWanted, hydration]);
}

interface ProjectEventProviderProps {
  /** Null or empty for a session that hasn't started. */
  projectId: string | null;
  children: ReactNode;
}

/** Loads the history of a project while it is shown. */
export function ProjectEventProvider({ projectId: id, children }: ProjectEventProviderProps) {
  const projectId = id || null;
  const hydration = useHydration(projectId);
  const events = useMemo(() => ({ projectId, hydration }), [projectId, hydration]);
  return <ProjectEventContext value={events}>{children}</ProjectEventContext>;
}

function useHydration(projectId: string | null): HydrationState {
  const [state, setState] = useState(IDLE_HYDRATION);
  useEffect(() => {
    if (!projectId) return;
    const hydration = new ProjectHydration(projectId, setState);
    return () => {
      hydration.end();
      setState(IDLE_HYDRATION);
    };
  }, [projectId]);
  return state;
}

/**
 * What is known of a session's runs. Agents at work cause many events, so it changes only a few times a
 * second, and rendering it makes way for the user's typing.
 */
export function useEventSnapshot(projectId: string): ProjectEventSnapshot {
  const followed = useMemo(() => {
    const store = getProjectEventStore(projectId);
    return follow([store], () => store.getSnapshot());
  }, [projectId]);
  return useDeferredValue(useSyncExternalStore(followed.subscribe, followed.get));
}
