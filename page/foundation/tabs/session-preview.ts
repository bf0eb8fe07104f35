/*
 * Decides what a preview panel shows after something is opened, closed or changed. Opening first
 * looks for a tab that already shows the same thing, then for a chooser or, for some types, an
 * empty tab to take over, and otherwise adds a tab at the end. These paths end in `showTab` or
 * `placeTab`, which open the panel and make the tab active. Two functions work on the panels of
 * several projects at once, to hide a file or to prepare for saving.
 */
import { translate } from '../texts/translation.ts';
import { canonicalBrowserUrl } from './browser-address.ts';
import {
  type FileTab,
  isSamePreviewFile,
  makeAgentTerminalPreviewTab,
  makeBrowserPreviewTab,
  makeChooserPreviewTab,
  makeFilePreviewTab,
  makePreviewTabOfType,
  makeReviewPreviewTab,
  normalizeReviewTarget,
  type PreviewFile,
  type PreviewTab,
  type PreviewTabType,
  type ReviewIdentity,
  type ReviewRequest,
  type ReviewTab,
  restingNavigation,
  reviewTargetKey,
} from './preview-tabs.ts';

/** The preview panel of one project. The functions in this file return a changed copy. */
export interface SessionPreviewState {
  open: boolean;
  tabs: PreviewTab[];
  activeTabId: string | null;
}

/**
 * Also the result of closing the last tab. The object is shared, so it must not be changed in
 * place.
 */
export const CLOSED_PREVIEW: SessionPreviewState = { open: false, tabs: [], activeTabId: null };

export function togglePreview(preview: SessionPreviewState): SessionPreviewState {
  if (preview.open) return { ...preview, open: false };
  if (preview.tabs.length) return { ...preview, open: true };
  // A panel without tabs gets a chooser, so that it doesn't open empty.
  return placeTab(preview, makeChooserPreviewTab());
}

/** One tab of each type is enough, unless the user asks for more. */
export function openTabOfType(
  preview: SessionPreviewState,
  type: PreviewTabType,
  projectId: string,
): SessionPreviewState {
  // A terminal with an agent's output doesn't count: whoever asks for a terminal gets a shell.
  const isWanted = (tab: PreviewTab) =>
    tab.type === type && !(tab.type === 'terminal' && tab.agentSourceId);
  const existing = preview.tabs.find(isWanted);
  if (existing) return showTab(preview, existing.id);
  return placeTab(preview, makePreviewTabOfType(type, projectId), firstChooser(preview));
}

export function openFile(
  preview: SessionPreviewState,
  file: PreviewFile | null,
): SessionPreviewState {
  const files = preview.tabs.filter((tab): tab is FileTab => tab.type === 'file');
  // Asking for no file finds a file tab that is still empty.
  const existing = files.find((tab) =>
    file && tab.file ? isSamePreviewFile(tab.file, file) : !file && !tab.file,
  );
  // The tab keeps its id and place but takes the new file record, whose details may differ from
  // the old one's.
  if (existing)
    return placeTab(preview, { ...existing, title: file?.name || existing.title, file }, existing);

  const isReusable = (tab: PreviewTab) =>
    tab.type === 'chooser' || (tab.type === 'file' && !tab.file);
  return placeTab(preview, makeFilePreviewTab(file), reusableTab(preview, isReusable));
}

export function openReview(
  preview: SessionPreviewState,
  request?: ReviewRequest,
): SessionPreviewState {
  const target = normalizeReviewTarget(request);
  // The path to focus is not part of the key, so another file of the same run is shown in the same
  // tab.
  const existing = preview.tabs.find(
    (tab): tab is ReviewTab =>
      tab.type === 'review' && reviewTargetKey(tab.reviewTarget) === reviewTargetKey(target),
  );
  if (!existing) return placeTab(preview, makeReviewPreviewTab(target), firstChooser(preview));

  // A review tab without a target counts as one of the whole project, as in `reviewTargetKey`.
  const shown = existing.reviewTarget ?? normalizeReviewTarget();
  // The number grows even when the path stays the same, say from 2 to 3, so a repeated request for
  // one file can be told from no request. Without a new path the old one is kept.
  const reviewTarget = {
    ...shown,
    focusPath: target.focusPath ?? shown.focusPath,
    focusRequestId: shown.focusRequestId + 1,
  };
  return placeTab(preview, { ...existing, reviewTarget }, existing);
}

/** Takes a full address. */
export function openBrowser(
  preview: SessionPreviewState,
  url: string,
  projectId: string,
): SessionPreviewState {
  const address = canonicalBrowserUrl(url);
  // Compares the address the tab has navigated to, if known: a tab opened at one page and now on
  // another is found by the second.
  const existing = preview.tabs.find(
    (tab) =>
      tab.type === 'browser' && canonicalBrowserUrl(tab.navigation.url || tab.url) === address,
  );
  if (existing) return showTab(preview, existing.id);

  const slot = reusableTab(
    preview,
    (tab) => tab.type === 'chooser' || (tab.type === 'browser' && !tab.url),
  );
  // An empty browser tab keeps its id and `webviewId`; a chooser gives way to a new tab.
  const tab = slot?.type === 'browser' ? slot : makeBrowserPreviewTab(projectId);
  // Throws on an address that is not absolute. A `file:` address may have no host, hence the other
  // title.
  const title = new URL(url).hostname || translate('layout.preview-new-tab');
  const navigation = { ...tab.navigation, url };
  return placeTab(preview, { ...tab, url, title, navigation }, slot);
}

export function openAgentTerminal(
  preview: SessionPreviewState,
  agentSourceId: string,
  title: string | undefined,
  chooserTabId: string | undefined,
): SessionPreviewState {
  const existing = preview.tabs.find(
    (tab) => tab.type === 'terminal' && tab.agentSourceId === agentSourceId,
  );
  if (existing) return showTab(preview, existing.id);
  // The id may belong to a tab that is gone or no longer a chooser; then the terminal goes to the
  // end.
  const chooser = preview.tabs.find(({ id, type }) => id === chooserTabId && type === 'chooser');
  return placeTab(preview, makeAgentTerminalPreviewTab(agentSourceId, title), chooser);
}

function showTab(preview: SessionPreviewState, tabId: string): SessionPreviewState {
  return { ...preview, open: true, activeTabId: tabId };
}

/** Shows the tab in place of `replaced`, or at the end. */
export function placeTab(
  preview: SessionPreviewState,
  tab: PreviewTab,
  replaced?: PreviewTab,
): SessionPreviewState {
  // `replaced` must be in this panel: otherwise the new tab would be active without being in the
  // list.
  const tabs = replaced
    ? preview.tabs.map((old) => (old.id === replaced.id ? tab : old))
    : [...preview.tabs, tab];
  return { open: true, tabs, activeTabId: tab.id };
}

/** When the active tab closes, the one to its right becomes active, or else the last one. */
export function closeTab(preview: SessionPreviewState, tabId: string): SessionPreviewState {
  const index = preview.tabs.findIndex(({ id }) => id === tabId);
  if (index < 0) return preview;
  const tabs = preview.tabs.toSpliced(index, 1);
  // After the removal, `index` points at the right-hand neighbour. Closing b in [a, b, c] gives c;
  // closing c finds nothing at 2 and takes b.
  const next = tabs[index] ?? tabs.at(-1);
  if (!next) return CLOSED_PREVIEW;
  const activeTabId = preview.activeTabId === tabId ? next.id : preview.activeTabId;
  return { ...preview, tabs, activeTabId };
}

/** Changes one tab, if it is there and of this type. */
export function changeTab<Type extends PreviewTabType>(
  preview: SessionPreviewState,
  tabId: string,
  type: Type,
  change: (tab: Extract<PreviewTab, { type: Type }>) => PreviewTab,
): SessionPreviewState {
  const index = preview.tabs.findIndex((tab) => tab.id === tabId && tab.type === type);
  // When nothing is found the index is -1, which reads as undefined, and `change` is not called.
  const tab = preview.tabs[index] as Extract<PreviewTab, { type: Type }> | undefined;
  const changed = tab && change(tab);
  // A change that returns the same tab returns the same panel too, so callers can compare by
  // identity.
  if (!changed || changed === tab) return preview;
  return { ...preview, tabs: preview.tabs.with(index, changed) };
}

/**
 * Ties a review to the two commits that it first showed: its comments refer to them, even when the
 * files change later.
 */
export function pinReviewIdentity(
  tab: ReviewTab,
  identity: ReviewIdentity,
  targetKey: string | undefined,
): ReviewTab {
  const currentKey = reviewTargetKey(tab.reviewTarget);
  const key = targetKey ?? currentKey;
  const isCurrent = key === currentKey;
  // The first identity wins: the one recorded for this target, then the tab's own if the target is
  // the current one, and only then the new one. If run:1 is recorded with commits A and B, a later
  // call with A and C changes nothing.
  const kept =
    tab.reviewIdentities?.[key] ?? (isCurrent ? tab.reviewIdentity : undefined) ?? identity;
  const isRecorded = tab.reviewIdentities?.[key] === kept;
  // For a target that is not the current one, the record alone is enough; the tab's own
  // `reviewIdentity` belongs to the current target and is left alone.
  if (isRecorded && (!isCurrent || tab.reviewIdentity === kept)) return tab;
  return {
    ...tab,
    reviewIdentities: { ...tab.reviewIdentities, [key]: kept },
    ...(isCurrent ? { reviewIdentity: kept } : {}),
  };
}

/** Closes the panels that would show this file. Its tabs stay. */
export function withoutShowing(
  path: string | null,
  previews: Record<string, SessionPreviewState>,
): Record<string, SessionPreviewState> {
  if (path === null) return previews;
  // Only the active tab counts, and the path must match exactly.
  const shows = ({ tabs, activeTabId }: SessionPreviewState) =>
    tabs.some((tab) => tab.id === activeTabId && tab.type === 'file' && tab.file?.path === path);
  return Object.fromEntries(
    Object.entries(previews).map(([projectId, preview]) => [
      projectId,
      shows(preview) ? { ...preview, open: false } : preview,
    ]),
  );
}

/** Prepares the panels for saving: nothing is loading, and titles are left to the next language. */
export function sanitizePreviewStates(
  previews: Record<string, SessionPreviewState>,
): Record<string, SessionPreviewState> {
  return Object.fromEntries(
    Object.entries(previews).map(([projectId, preview]) => [
      projectId,
      { ...preview, tabs: preview.tabs.map(sanitizeTab) },
    ]),
  );
}

function sanitizeTab(tab: PreviewTab): PreviewTab {
  if (tab.type === 'browser') {
    return { ...tab, navigation: restingNavigation(tab.url, tab.title) };
  }
  if (tab.type === 'review') {
    // Takes `reviewScope` out of the copy, so that it isn't saved again.
    const { reviewScope: _obsolete, ...review }: ReviewTab & { reviewScope?: unknown } = tab;
    return { ...review, title: translate('layout.preview-task-review') };
  }
  return tab;
}

function firstChooser(preview: SessionPreviewState): PreviewTab | undefined {
  return preview.tabs.find(({ type }) => type === 'chooser');
}

function reusableTab(
  preview: SessionPreviewState,
  isReusable: (tab: PreviewTab) => boolean,
): PreviewTab | undefined {
  // The active tab goes first, so that a new tab appears where the user is, if possible.
  const active = preview.tabs.find(({ id }) => id === preview.activeTabId);
  return active && isReusable(active) ? active : preview.tabs.find(isReusable);
}
