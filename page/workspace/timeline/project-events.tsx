import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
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

/** The runs of the open session that have been loaded. */
export interface ProjectEvents {
  projectId: string | null;
  /** Null without a project. */
  snapshot: ProjectEventSnapshot | null;
  hydration: HydrationState;
}

const ProjectEventContext = createContext<ProjectEvents>({
  projectId: null,
  snapshot: null,
  hydration: IDLE_HYDRATION,
});

export function useProjectEvents(): ProjectEvents {
  return useContext(ProjectEventContext);
}

interface ProjectEventProviderProps {
  /** Null or empty for a session that hasn't started. */
  projectId: string | null;
  children: ReactNode;
}

/** Loads the history of a project while it is shown. */
export function ProjectEventProvider({ projectId: id, children }: ProjectEventProviderProps) {
  const projectId = id || null;
  const snapshot = useEventSnapshot(projectId);
  const hydration = useHydration(projectId);
  const events = useMemo(
    () => ({ projectId, snapshot, hydration }),
    [projectId, snapshot, hydration],
  );
  return <ProjectEventContext value={events}>{children}</ProjectEventContext>;
}

function useEventSnapshot(projectId: string | null): ProjectEventSnapshot | null {
  const subscribe = useCallback(
    (listener: () => void) =>
      projectId ? getProjectEventStore(projectId).subscribe(listener) : () => {},
    [projectId],
  );
  return useSyncExternalStore(subscribe, () =>
    projectId ? getProjectEventStore(projectId).getSnapshot() : null,
  );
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
