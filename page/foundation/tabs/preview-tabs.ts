import type { PreviewViewState } from '#bridge/preview-view.ts';
import { extensionOf, lastPathSegment } from '../file-names.ts';
import { translate } from '../texts/translation.ts';

/** Where the cloud keeps a file. */
export interface AssetRef {
  chatFileId?: number;
  key: string;
  bucket: string;
  filename: string;
  size?: number;
  contentType: string;
}

/** A file as a preview needs it: from a folder's listing, or written by a task. */
export interface PreviewFile {
  name: string;
  path: string;
  /** Lower-case extension, or "folder". */
  type?: string;
  relativePath?: string;
  isFolder?: boolean;
  isRemote?: boolean;
  artifactId?: string;
  assetRef?: Partial<AssetRef>;
  localPathAvailable?: boolean;
  size?: number;
  /** Epoch milliseconds. */
  modifiedAt?: number;
  mimeType?: string;
  supportsRanges?: boolean;
  content?: string;
}

export function previewFileAt(path: string, name?: string): PreviewFile {
  const shownName = name || lastPathSegment(path) || path;
  const type = extensionOf(shownName);
  return { name: shownName, path, ...(type && { type }) };
}

/** What a review shows: the changes of a whole project or of one run. */
export interface ReviewTarget {
  scope: 'project' | 'run';
  runId?: string;
  focusPath?: string;
  /** Grows each time `focusPath` is to be shown. */
  focusRequestId: number;
}

/** The two commits that are compared. */
export interface ReviewIdentity {
  baseCommit: string;
  targetCommit: string;
}

export interface ReviewSelection {
  side: 'original' | 'modified';
  /** From 1; both lines are included. */
  startLine: number;
  endLine: number;
  text: string;
}

export interface ReviewComment {
  id: string;
  fileId: string;
  path: string;
  /** Null for a comment on the whole file. */
  selection: ReviewSelection | null;
  body: string;
  /** Epoch milliseconds. */
  createdAt: number;
  reviewIdentity?: ReviewIdentity;
  status?: 'pending' | 'sent';
  sentAt?: number;
}

/** A comment that is still being written. */
export interface ReviewDraft {
  path: string;
  /** Null for a note on the whole file. */
  selection: ReviewSelection | null;
  text: string;
  /** The comment that is changed; null for a new one. */
  editedId: string | null;
}

interface Tab {
  id: string;
  title: string;
}
/** Asks what to open. */
export interface ChooserTab extends Tab {
  type: 'chooser';
}
export interface BrowserTab extends Tab {
  type: 'browser';
  /** Empty: no page yet. */
  url: string;
  webviewId: string;
  navigation: PreviewViewState;
}
export interface FileTab extends Tab {
  type: 'file';
  file: PreviewFile | null;
}
export interface ReviewTab extends Tab {
  type: 'review';
  reviewTarget?: ReviewTarget;
  reviewComments: ReviewComment[];
  /** One for each file at most. */
  reviewDrafts?: ReviewDraft[];
  reviewIdentity?: ReviewIdentity;
  /** By `reviewTargetKey`. */
  reviewIdentities?: Record<string, ReviewIdentity>;
}
export interface TerminalTab extends Tab {
  type: 'terminal';
  /** The user's own shell. */
  shellId?: string;
  /** An agent's output, without a shell. */
  agentSourceId?: string;
}
interface CanvasTab extends Tab {
  type: 'canvas';
}
export type PreviewTab = ChooserTab | BrowserTab | FileTab | ReviewTab | TerminalTab | CanvasTab;
export type PreviewTabType = PreviewTab['type'];

// Tabs from earlier page loads are still there, and must not share ids with new ones.
const PAGE_LOAD_TOKEN = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
let lastTabNumber = 0;

/** What all tabs of a type begin with. */
function newTab<Type extends PreviewTabType>(type: Type): Tab & { type: Type } {
  lastTabNumber += 1;
  const id = `${type}-${PAGE_LOAD_TOKEN}-${lastTabNumber}`;
  return { id, type, title: translate(TAB_NAMES[type]) };
}

export function makeChooserPreviewTab(): ChooserTab {
  return newTab('chooser');
}

export function makeBrowserPreviewTab(projectId: string | null): BrowserTab {
  const tab = newTab('browser');
  return {
    ...tab,
    url: '',
    webviewId: `session-preview:${projectId ?? 'global'}:${tab.id}`,
    navigation: restingNavigation('', ''),
  };
}

export function makeFilePreviewTab(file: PreviewFile | null = null): FileTab {
  const tab = newTab('file');
  return { ...tab, title: file?.name || tab.title, file };
}

export function makeReviewPreviewTab(reviewTarget = normalizeReviewTarget()): ReviewTab {
  return { ...newTab('review'), reviewTarget, reviewComments: [] };
}

function makeShellPreviewTab(projectId: string | null): TerminalTab {
  const tab = newTab('terminal');
  return { ...tab, shellId: `session-shell:${projectId ?? 'global'}:${tab.id}` };
}

export function makeAgentTerminalPreviewTab(agentSourceId: string, title?: string): TerminalTab {
  const tab = newTab('terminal');
  return { ...tab, title: title || tab.title, agentSourceId };
}

export function makePreviewTabOfType(type: PreviewTabType, projectId: string | null): PreviewTab {
  switch (type) {
    case 'chooser':
      return makeChooserPreviewTab();
    case 'browser':
      return makeBrowserPreviewTab(projectId);
    case 'file':
      return makeFilePreviewTab();
    case 'review':
      return makeReviewPreviewTab();
    case 'terminal':
      return makeShellPreviewTab(projectId);
    case 'canvas':
      return newTab(type);
  }
}

/** A tab without a name of its own is called what the current language calls it. */
export function shownTabTitle(tab: PreviewTab): string {
  const hasOwnName =
    (tab.type === 'browser' && tab.url) ||
    (tab.type === 'file' && tab.file) ||
    (tab.type === 'terminal' && tab.agentSourceId);
  return hasOwnName ? tab.title : translate(TAB_NAMES[tab.type]);
}

const TAB_NAMES = {
  chooser: 'layout.preview-new-tab',
  browser: 'layout.preview-new-tab',
  file: 'layout.preview-open-file',
  review: 'layout.preview-task-review',
  terminal: 'layout.preview-terminal',
  canvas: 'layout.preview-canvas',
} as const satisfies Record<PreviewTabType, string>;

export function restingNavigation(url: string, title: string): PreviewViewState {
  return { url, title, isLoading: false, canGoBack: false, canGoForward: false };
}

/** What a caller wants to review; without a run, the whole project. */
export interface ReviewRequest {
  runId?: string | null;
  path?: string | null;
}

export function normalizeReviewTarget({ runId, path }: ReviewRequest = {}): ReviewTarget {
  const run = runId?.trim();
  const focusPath = normalizeReviewPath(path);
  return {
    ...(run ? { scope: 'run', runId: run } : { scope: 'project' }),
    ...(focusPath ? { focusPath } : {}),
    focusRequestId: 0,
  };
}

export function normalizeReviewPath(path: string | null | undefined): string | undefined {
  const normalized = path?.trim().replaceAll('\\', '/').replace(/^\.\//, '');
  return normalized || undefined;
}

export function reviewTargetKey(target: ReviewTarget | undefined): string {
  return target?.scope === 'run' ? `run:${target.runId}` : 'project';
}

/** Identifies a file, however it was listed. */
function previewFileKey(file: PreviewFile): string | null {
  const artifactId = file.artifactId?.trim();
  if (artifactId) return `artifact:${artifactId}`;
  const chatFileId = file.assetRef?.chatFileId;
  if (typeof chatFileId === 'number') return `chat-file:${chatFileId}`;
  const path = file.path?.trim();
  if (path) return `path:${path}`;
  const relativePath = file.relativePath?.trim();
  return relativePath ? `relative:${relativePath}` : null;
}

export function isSamePreviewFile(one: PreviewFile, other: PreviewFile): boolean {
  const key = previewFileKey(one);
  return key !== null && key === previewFileKey(other);
}
