import type { ExecutionChange } from '#api/automations.ts';

/** What runs report, without knowing who listens. */
interface RunReports {
  fileWritten: { projectId: string };
  /** A run that an automation started, or would have started, has a new status. */
  executionChanged: {
    executionId: string;
    projectId?: string;
    /** The chat task that carries it out, if it has begun. */
    taskId?: string;
    change: ExecutionChange;
  };
  /** Another task was a moment earlier, so this one has to wait. */
  taskMustWait: { projectId: string; taskId: string; reviewHandoffIds: string[] };
  /** These sessions are gone from the cloud, so no task can begin in them any more. */
  sessionsDeleted: { projectIds: string[] };
  /** The same, where another tab has deleted them. */
  sessionsDeletedElsewhere: { projectIds: string[] };
  spaceDeletedElsewhere: { spaceId: string };
}

export type RunReport<Kind extends keyof RunReports> = RunReports[Kind];
type Listener<Kind extends keyof RunReports> = (report: RunReport<Kind>) => void | Promise<void>;

const listeners: { [Kind in keyof RunReports]: Set<Listener<Kind>> } = {
  fileWritten: new Set(),
  executionChanged: new Set(),
  taskMustWait: new Set(),
  sessionsDeleted: new Set(),
  sessionsDeletedElsewhere: new Set(),
  spaceDeletedElsewhere: new Set(),
};

/** Returns a function that stops listening. */
export function onRunReport<Kind extends keyof RunReports>(
  kind: Kind,
  listener: Listener<Kind>,
): () => void {
  listeners[kind].add(listener);
  return () => void listeners[kind].delete(listener);
}

/** Resolves once every listener is done with the report, and fails when one of them does. */
export async function reportRun<Kind extends keyof RunReports>(
  kind: Kind,
  report: RunReport<Kind>,
): Promise<void> {
  await Promise.all([...listeners[kind]].map((listener) => listener(report)));
}

/** Tells screens that show a project's runs to refresh. */
export const DURABLE_RUN_STATUS_EVENT = 'quelix:durable-run-status-changed';

export function notifyDurableRunStatusChanged(projectId: string): void {
  window.dispatchEvent(new CustomEvent(DURABLE_RUN_STATUS_EVENT, { detail: { projectId } }));
}
