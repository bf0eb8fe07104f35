import { useLayoutEffect } from 'react';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { loadTaskRecords } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { onRunReport } from '#page/run-engine/reports.ts';
import { openSession, stayAtStart } from '../session/open-session.ts';
import {
  changeDraft,
  discardDraft,
  getDraft,
  isWritten,
  onDraftsChange,
  takeDraft,
  unsentDrafts,
  wordsOf,
} from './session-drafts.ts';
import {
  allStartDrafts,
  changeStartDraft,
  clearSentStartDraft,
  getStartDraft,
  onStartDraftsChange,
  startDraftsOf,
  startPlace,
} from './start-draft.ts';

const KEY = 'quelix:unsent-drafts';
const AT_START_KEY = 'quelix:was-at-start';
/** Saves a pause in typing, not every letter. */
const KEEP_DELAY_MS = 300;
const JUST_SENT_MS = 10_000;

let isKeeping = false;

/**
 * Restores unsent text after a reload or a crash, and after a restart of the desktop application,
 * including messages that were on their way.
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
    for (const kind of ['sessionsDeleted', 'sessionsDeletedElsewhere'] as const) {
      onRunReport(kind, ({ projectIds }) => projectIds.forEach(discardDraft));
    }
  }, []);
}

let timer: ReturnType<typeof setTimeout> | undefined;

function keepSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(keep, KEEP_DELAY_MS);
}

function keep(): void {
  try {
    sessionStorage.setItem(AT_START_KEY, String(isAtStart()));
    const written = Object.entries(unsentDrafts()).filter(([, draft]) => isWritten(draft));
    const kept = { start: allStartDrafts(), sessions: Object.fromEntries(written) };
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
    const { start, sessions } = JSON.parse(text);
    for (const [place, draft] of Object.entries<object>(start)) {
      changeStartDraft({ ...draft, isStarting: false }, place);
    }
    for (const [place] of startDraftsOf(getAuthStore().user_id)) void openStartedSession(place);
    for (const [projectId, draft] of Object.entries<object>(sessions)) {
      changeDraft(projectId, draft);
      void clearSentDraft(projectId);
    }
  } catch (error) {
    console.warn('Unsent drafts could not be restored:', error);
  }
}

/** Opens the session that was being started when the page closed, if it already has the message. */
async function openStartedSession(place: string): Promise<void> {
  const sent = getStartDraft(place);
  const { projectId } = sent;
  if (!projectId) return;
  const records = await loadTaskRecords(projectId);
  changeStartDraft({ projectId: undefined }, place);
  if (records.length === 0 || getStartDraft(place).text !== sent.text) return;
  clearSentStartDraft(sent, place);
  if (place === startPlace()) await openSession(projectId);
}

/** Empties the composer if its message was sent just before the page closed. */
async function clearSentDraft(projectId: string): Promise<void> {
  const draft = getDraft(projectId);
  const words = wordsOf(draft);
  const records = await loadTaskRecords(projectId);
  const isJustSent = (message: { text: string; at: number }) =>
    message.text === words && Date.now() - message.at < JUST_SENT_MS;
  // The user has gone on writing.
  if (getDraft(projectId) !== draft) return;
  const isBegun = records.some(
    // With a notice it never began, and went back to the composer.
    ({ question, createdAt, notice }) => !notice && isJustSent({ text: question, at: createdAt }),
  );
  if (isBegun) {
    takeDraft(projectId);
  } else if (records.some(({ answers }) => answers.some(isJustSent))) {
    // Files aren't sent with an answer, so they stay in the composer.
    changeDraft(projectId, { text: '' });
  }
}
