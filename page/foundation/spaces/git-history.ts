/*
 * Turns commits, recorded operations and branch refs into what a history view can order, group and
 * label. The timeline merges both kinds of events into one list by time, while the ref helpers
 * work on the text of the ref alone. Nothing here keeps state or asks a service.
 */
import type { GitBranch, GitCommit, GitHistory } from '#api/git.ts';
import { formatDateAndTime } from '../texts/formats.ts';

type GitHistoryOperation = NonNullable<GitHistory['operations']>[number];

export type VersionTimelineEntry = { id: string; occurredAt: number } & (
  | { type: 'commit'; commit: GitCommit }
  | { type: 'operation'; operation: GitHistoryOperation }
);

export const PROJECT_BRANCH_PREFIX = 'refs/heads/quelix/project/';
/**
 * The capture ends at the next slash: refs/heads/quelix/run/r1/integration and
 * refs/heads/quelix/agent/r1/x both give r1.
 */
const ACTIVE_TASK_BRANCH_PATTERN = /^refs\/heads\/quelix\/(?:run|agent)\/([^/]+)/;
const ARCHIVED_RUN_REF_PATTERN = /^refs\/quelix\/archive\/runs\/([^/]+)\//;

export function commitKind({ kind, parent_oids: parents, subject }: GitCommit): string {
  // A kind that came with the commit wins; the parents and the subject count only without one.
  if (kind) return kind;
  if (parents.length > 1 || subject.startsWith('Merge ')) return 'merge';
  if (subject.startsWith('Checkpoint ')) return 'checkpoint';
  return subject === 'Save progress' ? 'save_point' : 'commit';
}

export function initiatorKind(initiator: string): 'user' | 'agent' {
  return initiator === 'user' ? 'user' : 'agent';
}

export function formatCommitTime(seconds: number): string {
  // Date takes milliseconds, hence the factor. Zero and negative times show a dash, not a date
  // around 1970.
  return seconds > 0 ? formatDateAndTime(new Date(seconds * 1000)) : '—';
}

/** The newest first. */
export function buildVersionTimeline(
  commits: GitCommit[],
  operations: GitHistoryOperation[],
): VersionTimelineEntry[] {
  const entries: VersionTimelineEntry[] = [
    ...commits.map((commit) => ({
      type: 'commit' as const,
      id: `commit:${commit.oid}`,
      occurredAt: commit.committed_at,
      commit,
    })),
    ...operations.map((operation) => ({
      type: 'operation' as const,
      id: `operation:${operation.operation_id}`,
      occurredAt: operation.occurred_at,
      operation,
    })),
  ];
  // The sort is stable, so at equal times commits stay before operations. It works on the new
  // array and leaves the arguments as they were.
  return entries.sort((a, b) => b.occurredAt - a.occurredAt);
}

export function byNewestCommit(a: GitBranch, b: GitBranch): number {
  return b.committed_at - a.committed_at;
}

/** Equal for all branches of one run, including those of its agents. */
export function taskBranchKey(ref: string): string | undefined {
  const archived = ARCHIVED_RUN_REF_PATTERN.exec(ref)?.[1];
  // The prefix keeps an archived run r1 apart from an active one. A ref that fits neither pattern
  // gives undefined.
  if (archived) return `archived:${archived}`;
  const active = ACTIVE_TASK_BRANCH_PATTERN.exec(ref)?.[1];
  return active && `active:${active}`;
}

export function isAgentBranchRef(ref: string): boolean {
  return ref.includes('/agents/') || ref.startsWith('refs/heads/quelix/agent/');
}

export function isRunIntegrationRef(ref: string): boolean {
  return ref.endsWith('/integration') || ref.startsWith('refs/heads/quelix/run/');
}

export function shortRefName(ref: string): string {
  // For example, refs/heads/main becomes main and refs/quelix/archive/runs/r1/x becomes runs/r1/x.
  // Other refs stay whole.
  return ref.replace(/^refs\/(heads|quelix\/archive)\//, '');
}
