/*
 * Types what is sent and answered for status, save points, history, Git commands and the changes
 * of a run. Each key of the request map joins a method and a path, and its entry gives the query
 * or body along with the answer. Digests link the steps: one from the status or the history can go
 * into a save point or an operation as the expected state, and the one from a preview into the
 * operation as the confirmed action.
 */
import type { Bytes } from './requests.ts';
import type { User } from './user.ts';

/** The local backend's requests for the versions of a Space's files. */
export interface GitRequests {
  'GET /spaces/{spaceId}/git/status': { query: User; answer: GitStatus };
  'POST /spaces/{spaceId}/git/bootstrap': {
    body: User & { allow_init: boolean; quelix_owned_space: boolean };
    answer: object;
  };
  'POST /spaces/{spaceId}/git/save-point': { body: User & SavePoint; answer: SavedFiles };
  'GET /spaces/{spaceId}/git/history': { query: User & { limit?: number }; answer: GitHistory };
  'POST /spaces/{spaceId}/git/operations:preview': {
    /**
     * The arguments are separate strings, so one that contains spaces needs no quoting.
     */
    body: User & { operation_request_id: string; argv: string[] };
    answer: GitOperationPreview;
  };
  'POST /spaces/{spaceId}/git/operations': {
    body: User & GitOperation;
    answer: GitOperationResult;
  };
  'GET /runs/{runId}/git/changes': { query: GitChangesQuery; answer: GitChanges };
  'GET /runs/{runId}/git/changes/content': { query: GitChangeQuery; answer: GitChangeContent };
  'GET /runs/{runId}/git/changes/blob': {
    /**
     * An answer holds the bytes of one side, so comparing both takes two requests.
     */
    query: GitChangeQuery & { side: 'before' | 'after' };
    answer: Bytes;
  };
}

export interface GitStatus {
  enabled: boolean;
  consent_required: boolean;
  /** "ready" when versions can be kept. */
  state: string;
  /**
   * The state can be null, so check it before reading the digest. A save point and an operation
   * accept null for the expected digest too.
   */
  diagnostics: { healthy: boolean; repo_state: { digest: string } | null };
  pending_managed_paths: string[];
  pending_managed_paths_truncated: boolean;
}

export interface SavePoint {
  operation_request_id: string;
  expected_repo_state_digest: string | null;
  actor_id: string;
  message: string;
}

export interface SavedFiles {
  paths: string[];
  /** Changed files that can't be read or stored. */
  left_out?: string[];
}

export interface GitBranch {
  ref: string;
  oid: string;
  committed_at: number;
  subject: string;
  project_id?: string;
  archived: boolean;
  /** It leads to the latest save point, or is checked out if there is none yet. */
  is_current?: boolean;
}

export interface GitCommit {
  oid: string;
  /**
   * Empty for a first commit, and more than one for a merge.
   */
  parent_oids: string[];
  subject: string;
  author: string;
  committed_at: number;
  initiated_by: string;
  kind?: string;
}

export interface GitHistory {
  branches: GitBranch[];
  commits: GitCommit[];
  /**
   * A push makes no commit, so pushes have a list of their own, which may be absent.
   */
  operations?: {
    operation_id: string;
    kind: 'push';
    head_oid: string;
    remote_name?: string;
    occurred_at: number;
  }[];
  large_repository: { warning: boolean };
  repo_state_digest: string;
}

export interface GitOperationPreview {
  classification: string;
  effect: 'allow' | 'deny';
  display_argv: string[];
  requires_confirmation: boolean;
  action_digest: string;
}

export interface GitOperation {
  operation_request_id: string;
  argv: string[];
  expected_repo_state_digest: string | null;
  /**
   * Takes the `action_digest` of the preview, or null when there is none to confirm.
   */
  confirmed_action_digest: string | null;
  actor_id: string;
}

export interface GitOperationResult {
  stdout: string;
  stderr: string;
  stdout_truncated: boolean;
  stderr_truncated: boolean;
  publish_scan?: { outgoing_object_count: number };
}

interface GitChangesQuery extends User {
  space_id?: string;
}

export interface GitChangeQuery extends GitChangesQuery {
  path: string;
  base_commit: string;
  target_commit: string;
}

export interface GitChangedFile {
  path: string;
  status: 'added' | 'modified' | 'deleted';
  binary: boolean;
  /**
   * Zero is a real size, that of an empty file, so compare with null instead of testing for truth.
   */
  before_size?: number | null;
  after_size?: number | null;
  added_lines?: number | null;
  removed_lines?: number | null;
  /** There is no copy of what the file was before. */
  before_unavailable?: boolean;
}

/** Only a run that can't be reviewed says whether it can. */
export type GitChanges =
  | { available: false }
  | {
      /**
       * Declared so that `available` can be read on either form of the union; comparing it with
       * false then tells them apart.
       */
      available?: undefined;
      base_commit: string;
      target_commit: string;
      files: GitChangedFile[];
      totals: { added: number; removed: number };
      truncated: boolean;
    };

interface GitChangeSide {
  /**
   * An empty string is the content of an empty file, unlike null or undefined.
   */
  content?: string | null;
  too_large: boolean;
  binary: boolean;
  /** There was a copy, but it is no longer kept. */
  copy_gone?: boolean;
}

export interface GitChangeContent {
  before: GitChangeSide;
  after: GitChangeSide;
}
