import type { ReactNode } from 'react';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import type { TimelineRun } from '../run-reader/index.ts';

/** A run as both levels of detail show it. */
export interface RunViewProps {
  run: TimelineRun;
  isPaused: boolean;
  /** The plan that the user has yet to confirm, and the event that brought it. */
  openPlan?: OpenPlan;
}

interface OpenPlan {
  eventId: string;
  content: ReactNode;
}

export interface NarrativeRunProps extends RunViewProps {
  isWorkforce: boolean;
  artifacts?: readonly TaskFileEntry[];
  /** How many files the run has deleted. */
  deletedCount?: number;
  /** The clock of the chat's task, which takes pauses and interruptions into account. */
  elapsed: number;
  taskTime: number;
}
