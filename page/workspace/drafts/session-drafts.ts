import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import {
  distinctIds,
  type WorkspaceChatDraftRequest,
} from '#page/foundation/tabs/review-handoffs.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { FormerTexts } from '#page/kit/former-texts.ts';
import { type ChatAttachment, type ChatMessage, onTaskKept } from '#page/run-engine/chat/index.ts';
import {
  discardAttachments,
  findOpenAsk,
  mergeAttachments,
} from '#page/run-engine/control/index.ts';
import { activeTaskOf, getProjectStore } from '#page/run-engine/projects/index.ts';

/** What the user is writing in a session. */
export interface ComposerDraft {
  text: string;
  files: ChatAttachment[];
  /** The review comments quoted in the text. */
  reviewHandoffIds: string[];
  /** Why the text is here again although it was sent. */
  refusal?: string;
  begun?: Beginning;
}

/** When a text was begun, and the question that was open then. */
interface Beginning {
  at: number;
  askId?: string;
}

const EMPTY: ComposerDraft = { text: '', files: [], reviewHandoffIds: [] };

/** Keyed by session, so that a message that couldn't be sent returns to where it was written. */
const drafts = createStore<Record<string, ComposerDraft>>()(() => ({}));

export function getDraft(projectId: string): ComposerDraft {
  return drafts.getState()[projectId] ?? EMPTY;
}

export function useDraft(projectId: string): ComposerDraft {
  return useStore(drafts, (all) => all[projectId] ?? EMPTY);
}

/** When the texts were begun that an undo or redo may bring back, keyed by session. */
const formerTexts = new Map<string, FormerTexts<Beginning | undefined>>();

export function changeDraft(
  projectId: string,
  change: Partial<ComposerDraft>,
  isBack = false,
): void {
  const before = getDraft(projectId);
  const { refusal, ...draft } = { ...before, ...change };
  if (!change.begun) draft.begun = findBeginning(projectId, before, draft.text, isBack);
  // An empty field forgets the refusal, which has nothing to do with what is written next.
  drafts.setState({ [projectId]: refusal && draft.text ? { ...draft, refusal } : draft });
}

/** Replacing all that is written ends the old text, and begins a new one. */
function findBeginning(
  projectId: string,
  { text: last, begun }: ComposerDraft,
  text: string,
  isBack: boolean,
): Beginning | undefined {
  const former = formerTexts.get(projectId) ?? new FormerTexts();
  formerTexts.set(projectId, former);
  const known = former.change(last, text, begun, isBack);
  if (known) return known.meaning;
  const isBegunNow = !last.trim() && text.trim() !== '';
  return isBegunNow ? { at: Date.now(), askId: findShownAsk(projectId)?.id } : begun;
}

/** What the user is writing answers no question any more: the one for which it was begun is closed. */
export function countAsMessage(projectId: string): void {
  changeDraft(projectId, { begun: { at: Date.now() } });
}

export function findShownAsk(projectId: string): ChatMessage | undefined {
  const task = activeTaskOf(getProjectStore().getActiveChatStore(projectId));
  return task && findOpenAsk(task);
}

/** Whether the text was there before the question came, and so can't be meant as its answer. */
export function isOlderThanQuestion(
  { text, begun }: ComposerDraft,
  ask: ChatMessage,
  askedAt = 0,
): boolean {
  if (!text.trim() || !begun || begun.askId === ask.id) return false;
  // After a reload the user knows the question before it appears again.
  const isKnown = askedAt < performance.timeOrigin && begun.at >= performance.timeOrigin;
  return !isKnown;
}

type Written = Pick<ComposerDraft, 'text' | 'files'>;

export function isWritten({ text, files }: Written): boolean {
  return text.trim() !== '' || files.length > 0;
}

/** What the agents are told. */
export function wordsOf({ text }: Written): string {
  return text.trim() ? text : translate('chat.attachment-only-message');
}

/** A message taken from the composer that may not have reached the backend yet. */
export interface OutgoingDraft {
  projectId: string;
  draft: ComposerDraft;
  sentAt: number;
}

const outgoing = new Set<OutgoingDraft>();

export function keepUntilSent<Outcome>(
  projectId: string,
  draft: ComposerDraft,
  sending: Promise<Outcome>,
): Promise<Outcome> {
  const entry = { projectId, draft, sentAt: Date.now() };
  outgoing.add(entry);
  const release = () => {
    stop();
    // Notifies listeners, although no composer has changed.
    if (outgoing.delete(entry)) drafts.setState({});
  };
  // From then on the session itself keeps the message, and sends it again after a reload.
  const stop = onTaskKept(({ projectId: id, question, answers }) => {
    const words = wordsOf(draft);
    const isSaid = question === words || answers.some(({ text }) => text === words);
    if (id === projectId && isSaid) release();
  });
  return sending.finally(release);
}

/** Calls `listener` whenever `unsentDrafts` may return something else. */
export const onDraftsChange = (listener: () => void) => drafts.subscribe(listener);

/** Everything that would be lost with the page. */
export function unsentDrafts() {
  const written = Object.entries(drafts.getState()).filter(([, draft]) => isWritten(draft));
  return { written: Object.fromEntries(written), outgoing: [...outgoing] };
}

/** Empties the composer immediately, so that a second click finds nothing to send. */
export function takeDraft(projectId: string): void {
  formerTexts.delete(projectId);
  drafts.setState({ [projectId]: EMPTY });
}

/** For a deleted session. */
export function discardDraft(projectId: string): void {
  const { files } = getDraft(projectId);
  takeDraft(projectId);
  discardAttachments(files);
}

/** Returns the message to the composer, in front of anything written since. */
export function putDraftBack(projectId: string, draft: ComposerDraft): void {
  changeDraft(projectId, joinDrafts(draft, getDraft(projectId)));
}

function joinDrafts(draft: ComposerDraft, since: ComposerDraft): ComposerDraft {
  const reviewHandoffIds = distinctIds([...draft.reviewHandoffIds, ...since.reviewHandoffIds]);
  const begun = draft.begun ?? since.begun;
  return { ...joinWritten(draft, since), reviewHandoffIds, refusal: draft.refusal, begun };
}

export function joinWritten({ text, files }: Written, since: Written): Written {
  return {
    text: [text, since.text].filter((one) => one.trim()).join('\n\n'),
    files: mergeAttachments(files, since.files),
  };
}

/** Appends a text that another screen asks for. */
export function addToDraft(request: WorkspaceChatDraftRequest): void {
  const { projectId, content, reviewHandoffIds } = request;
  const written = getDraft(projectId);
  const text = written.text.trimEnd();
  const earlier = earlierQuote(written, reviewHandoffIds);
  const joined = text ? `${text}\n\n${content}` : content;
  changeDraft(projectId, {
    text: earlier ? text.replace(earlier, () => content) : joined,
    reviewHandoffIds: distinctIds([...written.reviewHandoffIds, ...reviewHandoffIds]),
  });
}

/** Finds an earlier quote of the same review in the text. The new one includes its comments. */
function earlierQuote({ text, reviewHandoffIds }: ComposerDraft, newIds: string[]) {
  const { workspaceReviewHandoffs: handoffs } = getPageTabStore();
  const added = handoffs.find(({ handoffId }) => newIds.includes(handoffId));
  return handoffs.find(
    ({ handoffId, reviewTabId, content }) =>
      reviewHandoffIds.includes(handoffId) &&
      reviewTabId === added?.reviewTabId &&
      text.includes(content),
  )?.content;
}
