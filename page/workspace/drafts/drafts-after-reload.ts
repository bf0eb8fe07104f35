import { useLayoutEffect } from 'react';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { noticeMovingOn } from '#page/foundation/moving-on.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { loadTaskRecords, sessionsThatBegin } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { onRunReport } from '#page/run-engine/reports.ts';
import { openSession, stayAtStart } from '../session/open-session.ts';
import {
  changeDraft,
  discardDraft,
  getDraft,
  joinWritten,
  type OutgoingDraft,
  onDraftsChange,
  putDraftBack,
  takeDraft,
  unsentDrafts,
  wordsOf,
} from './session-drafts.ts';
import {
  allStartDrafts,
  changeStartDraft,
  clearSentStartDraft,
  endStarting,
  forgetStartedSession,
  getStartDraft,
  onStartDraftsChange,
  startDraftsOf,
  startPlace,
} from './start-draft.ts';

const KEY = 'quelix:unsent-drafts';
const AT_START_KEY = 'quelix:was-at-start';
/** Saves a pause in typing, not every letter. */
const KEEP_DELAY_MS = 300;
/** The session may have noted a message just before it was noted here as sent. */
const SAME_MOMENT_MS = 1000;

let isKeeping = false;

/**
 * Restores unsent text after a reload or a crash, and after a restart of the desktop application,
 * including messages that were on their way, and what was chosen for new sessions.
 */
export function useDraftsAfterReload(): void {
  useLayoutEffect(() => {
    if (isKeeping) return;
    isKeeping = true;
    // Never removed, because the user may be on another screen when the page closes.
    window.addEventListener('pagehide', keep);
    // A page that crashes gets no such event.
    onDraftsChange(keepSoon);
    onStartDraftsChange(keepSoon);
    restore();
    // First, because the others discard what is written there.
    onRunReport('sessionsDeletedElsewhere', ({ projectIds }) => projectIds.forEach(takeToStart));
    onRunReport('spaceDeletedElsewhere', ({ spaceId }) => takeToNextSpace(spaceId));
    for (const kind of ['sessionsDeleted', 'sessionsDeletedElsewhere'] as const) {
      onRunReport(kind, ({ projectIds }) => {
        projectIds.forEach(discardDraft);
        projectIds.forEach(forgetStartedSession);
      });
    }
  }, []);
}

/** Whoever writes in a session that another tab deletes goes on at the start page, with all that is written. */
function takeToStart(projectId: string): void {
  const isShown = getProjectStore().activeProjectId === projectId;
  if (!isShown || getPageTabStore().activeWorkspaceTab !== 'project') return;
  endComposition();
  // The Space may go, too.
  const anySpace = startPlace(null);
  changeStartDraft(joinWritten(getStartDraft(anySpace), getDraft(projectId)), anySpace);
  takeDraft(projectId);
}

/** The same for whoever writes a session's first message in a Space that goes. It may be on its way. */
function takeToNextSpace(deletedId: string): void {
  const place = startPlace(deletedId);
  if (place !== startPlace()) return;
  endComposition();
  endStarting(place);
  const { text, files } = getStartDraft(place);
  const anySpace = startPlace(null);
  changeStartDraft(joinWritten({ text, files }, getStartDraft(anySpace)), anySpace);
  changeStartDraft({ text: '', files: [] }, place);
}

/** Takes over what an input method is composing in the field that is about to go. */
function endComposition(): void {
  const field = document.activeElement;
  if (field instanceof HTMLElement && field.isContentEditable) field.blur();
}

let timer: ReturnType<typeof setTimeout> | undefined;

function keepSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(keep, KEEP_DELAY_MS);
}

function keep(): void {
  try {
    sessionStorage.setItem(AT_START_KEY, String(isAtStart()));
    const { written: sessions, outgoing } = unsentDrafts();
    const beginning = sessionsThatBegin();
    const effort = {
      userId: getAuthStore().user_id,
      chosen: getProjectStore().composerThinkingEffort,
    };
    const kept = { start: allStartDrafts(), sessions, outgoing, beginning, effort };
    draftStorage().setItem(KEY, JSON.stringify(kept));
  } catch (error) {
    console.warn('Unsent drafts could not be kept:', error);
  }
}

/** The application has one window, but each tab of a browser has drafts of its own. */
function draftStorage(): Storage {
  return getHost().desktopApi ? localStorage : sessionStorage;
}

function isAtStart(): boolean {
  const { activeWorkspaceTab: tab } = getPageTabStore();
  return tab === 'workforce' || (tab === 'new-project' && !getProjectStore().activeProjectId);
}

function restore(): void {
  try {
    if (sessionStorage.getItem(AT_START_KEY) === 'true') stayAtStart();
    sessionStorage.removeItem(AT_START_KEY);
    const text = draftStorage().getItem(KEY);
    draftStorage().removeItem(KEY);
    if (!text) return;
    const { start, sessions, outgoing = [], beginning = [], effort } = JSON.parse(text);
    if (effort?.userId === getAuthStore().user_id) {
      getProjectStore().setComposerThinkingEffort(effort.chosen);
    }
    for (const [place, draft] of Object.entries<object>(start)) {
      changeStartDraft({ ...draft, isStarting: false }, place);
    }
    for (const [place] of startDraftsOf(getAuthStore().user_id)) void openStartedSession(place);
    for (const [projectId, draft] of Object.entries<object>(sessions)) {
      changeDraft(projectId, draft);
    }
    for (const message of outgoing) void returnUnsent(message);
    for (const projectId of beginning) void beginAfterAll(projectId);
  } catch (error) {
    console.warn('Unsent drafts could not be restored:', error);
  }
}

/** Opens the session that was being started when the page closed, if it already has the message. */
async function openStartedSession(place: string): Promise<void> {
  const hasMovedOn = noticeMovingOn();
  const sent = getStartDraft(place);
  const { projectId, typedMeanwhile } = sent;
  const isKept = projectId && (await loadTaskRecords(projectId)).length > 0;
  if (!isKept || getStartDraft(place).text !== sent.text) {
    // What the user has begun to write since belongs to another session.
    if (isKept) changeStartDraft({ projectId: undefined }, place);
    endStarting(place);
    return;
  }
  clearSentStartDraft(sent, place);
  if (typedMeanwhile) changeDraft(projectId, { text: typedMeanwhile });
  if (place === startPlace() && !hasMovedOn()) await openSession(projectId);
}

/** A session that is loaded begins its lost tasks, also while the user is elsewhere. */
function beginAfterAll(projectId: string): Promise<void> {
  const anywhere = { requireActiveSelection: false };
  return getProjectStore().hydrateProjectFromCloudHistory(projectId, anywhere);
}

/** Returns a message to its composer if the page closed before the session had it. */
async function returnUnsent({ projectId, draft, sentAt }: OutgoingDraft): Promise<void> {
  const words = wordsOf(draft);
  const records = await loadTaskRecords(projectId);
  const isIt = (message: { text: string; at: number }) =>
    message.text === words && message.at > sentAt - SAME_MOMENT_MS;
  const isSent = records.some(
    ({ question, createdAt, notice, answers }) =>
      // With a notice it never began, and has to be sent again.
      (!notice && isIt({ text: question, at: createdAt })) || answers.some(isIt),
  );
  if (!isSent) putDraftBack(projectId, draft);
}
