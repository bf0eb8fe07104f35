/** Parameters and results of the host's operations. */

/** The result of operations that return a failure instead of throwing it. */
export type IpcResult<Data extends object = object> =
  ({ success: true } & Data) | { success: false; error: string };

export type CancellableResult<Data extends object> =
  IpcResult<Data> | { success: false; canceled: true; error?: string };

export type DesktopPlatform = 'darwin' | 'win32' | 'linux';

export interface SystemInfo {
  version: string;
  os: string;
  arch: string;
}

export type CloseIntent = 'close-window' | 'quit-app' | 'restart-app';

export interface CloseRequest {
  intent: CloseIntent;
}

export interface CloseResponse {
  intent: CloseIntent;
  action: 'acknowledge' | 'confirm' | 'cancel';
}

export type BackendStartResult =
  { success: true; port: number } | { success: false; error: string };

export interface InstallationStatus {
  isInstalling: boolean;
  hasLockFile: boolean;
  timestamp: number;
}

export interface InstallationLog {
  type: 'stdout' | 'stderr';
  data: string;
}

export interface InstallationEnd {
  success: boolean;
  error?: string;
}

export interface UpdateNotification {
  type: 'version-update';
  currentVersion: string;
  previousVersion: string;
  reason: 'version file not exist' | 'version not match';
}

interface FileFilter {
  name: string;
  extensions: string[];
}

export interface SelectFileOptions {
  title?: string;
  filters?: FileFilter[];
  properties?: ('openFile' | 'openDirectory' | 'multiSelections')[];
}

export interface PickedFile {
  filePath: string;
  fileName: string;
}

export interface FileEntry {
  path: string;
  name: string;
  /** Lower-case extension, or "folder". */
  type: string;
  isFolder: boolean;
  relativePath: string;
  size: number;
  modifiedAt: number;
  mimeType: string;
  project_id?: string;
  task_id?: string;
}

export interface FileBackups {
  path: string;
  exists: boolean;
  size: number | null;
  backups: { path: string; size: number }[];
}

export type AgentPluginSource =
  | { canceled: true }
  | {
      canceled: false;
      source_path: string;
      display_name: string;
      source_kind: 'directory' | 'archive';
    };

/** What is known about a file before it is read. */
export interface PreviewMetadata {
  /** Null when unknown. */
  size: number | null;
  modifiedAt?: number;
  mimeType?: string;
  /** False when the source can only send whole files. */
  supportsRanges?: boolean;
}

export interface CsvPreview {
  kind: 'csv';
  columns: string[];
  rows: string[][];
  truncated: boolean;
  rowLimit: number;
  columnLimit: number;
  bytesRead: number;
  /** Null when unknown. */
  totalBytes: number | null;
}

export interface TextPreview {
  content: string;
  bytesRead: number;
  totalBytes: number;
}

export interface DeletedTaskFiles {
  success: boolean;
  path: { dirPath: string; logPath: string };
}

export interface TerminalOptions {
  id: string;
  cwd?: string;
  cols?: number;
  rows?: number;
}

/** In CSS pixels. */
export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface EmbeddedBrowsers {
  port: number;
  targetAvailable: boolean;
  targets: { url: string; webContentsId: number }[];
}

export interface CdpBrowserEntry {
  id: string;
  port: number;
  isExternal: boolean;
  name: string;
  addedAt: number;
  staysOpen?: boolean;
}

export interface CodexSubscriptionStatus {
  connected: boolean;
  status: 'not_connected' | 'connected' | 'connected_non_refreshable';
  account_label: string | null;
  expires_at: string | number | null;
  last_error_code: string | null;
}

export type CodexSubscriptionResult = { success: true } | { success: false; error_code: string };

/** Where a workspace secret belongs. */
export interface WorkspaceSecretScope {
  account_scope_digest: string;
  space_id: string;
  revision_id: string;
  slot_id: string;
}

export interface WorkspaceSecretBinding extends WorkspaceSecretScope {
  secret_ref: string;
  state?: 'available' | 'needs_rebind' | 'missing';
}

export interface AvailableUpdate {
  update: boolean;
  version: string;
  newVersion?: string;
}
