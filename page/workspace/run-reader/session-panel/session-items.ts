import type { Subtask, TaskFileEntry } from '#page/run-engine/chat/index.ts';
import type { SessionToolCall } from './tool-calls.ts';

/** What all lists of the side panel have in common. Times are in epoch milliseconds. */
export interface SessionItem {
  id: string;
  /** Comes only from earlier runs. */
  historical: boolean;
  createdAt: number;
  updatedAt: number;
}

export interface SessionAgent extends SessionItem {
  /** May be empty. */
  name: string;
  /** Called by another agent. */
  subagent: boolean;
  description: string;
  tools: string[];
  provider?: string;
  model?: string;
  avatarSeed: string;
}

export interface SessionProgressItem extends SessionItem {
  task: Pick<Subtask, 'content' | 'status'>;
  taskId: string;
}

/** A skill or connector that the agents have used. */
export interface SessionContextItem extends SessionItem {
  category: 'skill' | 'connector';
  label: string;
  iconUrl?: string;
  calls: SessionToolCall[];
}

export interface SessionEnvironment extends SessionItem {
  label: 'Terminal' | 'Browser' | 'Remote environment';
  taskId: string;
}

export interface SessionResource extends SessionItem {
  label: string;
  url: string;
  taskId: string;
}

export interface SessionFileItem extends SessionItem {
  file: TaskFileEntry;
}

/** For sorting: what belongs to the current run comes first. */
export function byCurrency(one: SessionItem, other: SessionItem): number {
  return Number(one.historical) - Number(other.historical);
}

export function countCurrent(items: readonly SessionItem[]): number {
  return items.filter(({ historical }) => !historical).length;
}

/** Separates the items of earlier runs. */
export function splitByScope<Item extends SessionItem>(
  items: readonly Item[],
  order: 'newest' | 'source' = 'newest',
): { primary: Item[]; earlier: Item[] } {
  const sorted =
    order === 'source'
      ? items
      : items.toSorted(
          (one, other) => other.createdAt - one.createdAt || other.updatedAt - one.updatedAt,
        );
  return {
    primary: sorted.filter(({ historical }) => !historical),
    earlier: sorted.filter(({ historical }) => historical),
  };
}
