/*
 * Keeps one store in step with a desktop's session and sends commands to it. Opening loads the
 * session and a snapshot into a story; socket frames then add to the story, and publishing copies
 * its tasks into the store. Cursors tie the two together: when the cloud has announced a later
 * event than the story has reached, the gap is fetched. Commands go the other way, and their
 * progress returns as frames with the same id. Once the session is over, late answers must not
 * refill the store, hence the checks after awaiting.
 */
import { createJSONStorage, persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type {
  CloudRunEvent,
  RemoteCommandStatus,
  RemoteCommandType,
  RemoteControlSession,
  RemoteStep,
} from '#api/remote-control.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { storageOfRecords } from '#page/foundation/kept-text.ts';
import { cloudSocketAddress } from '#page/foundation/requests/cloud.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { type Frame, openLiveSocket } from '#page/foundation/requests/live-socket.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatMessage } from '#page/run-engine/chat/index.ts';
import {
  extendRemoteControlSession,
  getRemoteControlSession,
  getRemoteControlSnapshot,
  isRevokedSessionError,
  type LinkAccess,
  listRemoteControlEvents,
  listRemoteControlSteps,
  revokeRemoteControlSession,
} from '../sessions-api.ts';
import { timeLeft } from '../time-left.ts';
import { sendRemoteControlCommand } from './send-command.ts';
import {
  describeRemoteFailure,
  hasFailed,
  isAnswerToGiveBack,
  mergeRemoteCommand,
  type RemoteCommandEntry,
} from './sent-commands.ts';
import { SessionStory, type ToldTask } from './session-story.ts';

export interface RemoteSessionState {
  /** Null until the link has been opened, and after it has ended. */
  session: RemoteControlSession | null;
  /** Why there is nothing to see. */
  problem?: string;
  /** The oldest first. */
  tasks: ToldTask[];
  /** Older tasks are missing. */
  isCut: boolean;
  commands: RemoteCommandEntry[];
  /** Ids of commands whose messages were removed on the desktop. */
  withdrawn: readonly string[];
}

/** A question of a task, as the chat shows it. */
export interface OpenAsk {
  runId: string;
  ask: ChatMessage;
}

const NOTHING: RemoteSessionState = {
  session: null,
  tasks: [],
  isCut: false,
  commands: [],
  withdrawn: [],
};

const EVENTS_OF_SNAPSHOT = 5000;
const STEPS_AT_OPENING = 1000;
const MOST_KEPT_COMMANDS = 50;
const EXTENSION_SECONDS = 86_400;
/**
 * The WebSocket close code for a policy violation. Here it means that the link no longer works.
 */
const REFUSED = 1008;

export type RemoteSession = ReturnType<typeof openRemoteSession>;

/** Follows and steers a desktop's session, for which only its link is needed. */
export function openRemoteSession(access: LinkAccess) {
  const store = createStore<RemoteSessionState>()(
    // Phones reload pages that were in the background, and a message may have to wait for a long time.
    persist(() => NOTHING, {
      name: `quelix:remote-control-commands:${access.sessionId}`,
      storage: createJSONStorage(() => storageOfRecords(sessionStorage)),
      // With 53 commands, the first three of the list are not stored. They stay in memory until
      // the page is reloaded.
      partialize: ({ commands }) => ({ commands: commands.slice(-MOST_KEPT_COMMANDS) }),
    }),
  );
  const { getState: get, setState: set } = store;
  /** Which question each command has answered. */
  const answered = new Map<string, { runId: string; askId: string; text: string }>();
  let story: SessionStory | null = null;
  let recovery: Promise<void> | null = null;
  /** The cursor of the last event that the cloud has announced. */
  let newest = 0;
  let expiry: ReturnType<typeof setTimeout> | undefined;
  let isLost = false;
  let isOver = false;

  const socket = openLiveSocket({
    name: 'RemoteControl',
    address: () =>
      cloudSocketAddress(
        `/api/v1/remote-control/sessions/${encodeURIComponent(access.sessionId)}/events/subscribe`,
      ),
    // This is a function so that a later subscription can ask for events after the cursor reached
    // by then, or after 0 if nothing is loaded.
    subscribe: () => ({
      type: 'subscribe',
      link_token: access.linkToken,
      subscribed_project_id: story?.projectId || undefined,
      after_cursor: story?.cursor ?? 0,
    }),
    onFrame: take,
    onClose({ code }) {
      // Code 1008 ends the session. Another kind of loss sets the mark, and a second one before
      // the next connected frame shows the desktop as offline.
      if (code === REFUSED) end();
      // The first loss isn't shown, because the connection may be back at once.
      else if (isLost) setOnline(false);
      isLost = true;
      return code === REFUSED;
    },
    pause: new GrowingPause(1000, 30_000),
  });
  void open();

  async function open(): Promise<void> {
    try {
      const session = await getRemoteControlSession(access);
      // The tasks are loaded before the session enters the store, so the page keeps its spinner
      // until both are there.
      await load(session);
      if (isOver) return;
      set({ session, problem: undefined });
      watchExpiry();
      // Frames may have announced events while there was no story to take them.
      if (story && newest > story.cursor) void recover();
    } catch (error) {
      if (isRevokedSessionError(error)) return end();
      const problem = describeRemoteFailure(error, translate('layout.remote-control-open-failed'));
      if (!isOver && !get().session) set({ problem });
    }
  }

  // Builds the new story aside and swaps it in when complete, so a failed load leaves the old one
  // in use. The first opening passes its session in, because the store has none yet.
  async function load(session: RemoteControlSession | null = get().session): Promise<void> {
    const projectId = session?.current_project_id || session?.project_id || '';
    let loaded: SessionStory;
    let isCut: boolean;
    try {
      const options = { projectId, eventLimit: EVENTS_OF_SNAPSHOT };
      const snapshot = await getRemoteControlSnapshot(access, options);
      loaded = new SessionStory(snapshot.project_id);
      for (const event of snapshot.recent_events) loaded.take(event);
      loaded.skipTo(snapshot.current_cursor);
      isCut = snapshot.events_truncated;
    } catch (error) {
      // The older steps are a fallback for a snapshot that can't be loaded. A revoked link has to
      // reach the caller instead, which ends the session.
      if (isRevokedSessionError(error)) throw error;
      console.warn('[RemoteControl] canonical snapshot unavailable; using legacy importer', error);
      const { items, has_more } = await listRemoteControlSteps(access, STEPS_AT_OPENING);
      loaded = new SessionStory(projectId);
      for (const step of items) loaded.takeStep(step);
      isCut = has_more;
    }
    if (isOver) return;
    story = loaded;
    // The new story knows what the cloud sent, which may not include answers given here a moment
    // ago. Without this their questions could open again.
    for (const { runId, askId, text } of answered.values()) story.answer(runId, askId, text);
    set({ isCut });
    publish();
  }

  function publish(): void {
    if (story) set({ tasks: story.tasks, withdrawn: story.withdrawn });
  }

  /** Fetches what this device has missed. Simultaneous calls share the work. */
  function recover(): Promise<void> {
    const known = newest;
    recovery ??= readOn()
      .catch((error) => {
        if (isRevokedSessionError(error)) end();
        else console.error('[RemoteControl] cursor recovery failed', error);
      })
      .finally(() => {
        // Cleared first, because the next call would otherwise get this finished promise. Reading
        // goes on only if the cloud has announced more since the start: after a failure at cursor
        // 103 with 106 known, 106 > 106 stops it, while a newly announced 108 would start it
        // again.
        recovery = null;
        // Something has happened meanwhile.
        if (story && newest > Math.max(known, story.cursor)) void recover();
      });
    return recovery;
  }

  async function readOn(): Promise<void> {
    // The first page is requested even if no gap is known, which is how a check finds events that
    // were never announced here.
    for (let hasMore = true; hasMore && story; ) {
      const { projectId, cursor } = story;
      const page = await listRemoteControlEvents(access, { projectId, afterCursor: cursor });
      hasMore = page.has_more;
      // Stops at the first event the story doesn't take. An empty page counts as whole, so the
      // comparison of cursors is what catches one that still promises more.
      const isWhole = page.items.every((event) => story?.take(event));
      // Older events are gone, or the cloud gives the same page again and again.
      if (!isWhole || (hasMore && story?.cursor === cursor)) return load();
      publish();
    }
  }

  const handlers: Record<string, (frame: Frame) => void> = {
    connected() {
      socket.succeeded();
      isLost = false;
      // The cloud couldn't be reached when the page was opened.
      if (!get().session && get().problem) void open();
      else void check();
    },
    canonical_event(frame) {
      story?.take(frame as unknown as CloudRunEvent);
      publish();
    },
    canonical_event_available: () => void recover(),
    snapshot_required: () => void open(),
    step(frame) {
      story?.takeStep(frame as unknown as RemoteStep);
      publish();
    },
    bridge_status: ({ status }) => setOnline(status === 'online'),
    session_revoked: end,
    command_status: ({ command_id, status, error }) => learn(command_id, status, error),
    command_event({ command_id, projection }) {
      const { execution_state, admission_state, receipt_state, integrity_alert } =
        asRecord(projection);
      // The furthest stage wins: execution once it has begun, then admission once it is known, and
      // the receipt for the rest.
      const isBegun = execution_state && execution_state !== 'not_started';
      const isAdmitted = admission_state && admission_state !== 'unknown';
      const status = isBegun ? execution_state : isAdmitted ? admission_state : receipt_state;
      learn(command_id, status, integrity_alert);
    },
  };

  function take(frame: Frame): void {
    // Frames without a cloud cursor may carry the current one instead. The newest cursor is raised
    // before the handler runs, because a recovery started there notes it. Types without a handler,
    // such as a pong, still count for the cursor.
    const { type, current_cursor, cloud_cursor = current_cursor } = frame;
    if (typeof cloud_cursor === 'number') newest = Math.max(newest, cloud_cursor);
    handlers[String(type)]?.(frame);
    if (story && newest > story.cursor) void recover();
  }

  function setOnline(isOnline: boolean): void {
    const { session } = get();
    const bridge_status = isOnline ? 'online' : 'offline';
    if (session && session.bridge_status !== bridge_status) {
      set({ session: { ...session, bridge_status } });
    }
  }

  function learn(id: unknown, status: unknown, error: unknown): void {
    const update = {
      id: String(id),
      status: status as RemoteCommandStatus,
      error: typeof error === 'string' ? error : undefined,
    };
    set({ commands: mergeRemoteCommand(get().commands, update) });
    const question = answered.get(update.id);
    // The merged entry decides and not this update, since a final status stays. A refused answer
    // is forgotten here as well as withdrawn, so that a later load won't put it back.
    if (!question || !isRefused(update.id)) return;
    answered.delete(update.id);
    story?.withdrawAnswer(question.runId, question.askId);
    publish();
  }

  function isRefused(commandId: string): boolean {
    return get().commands.some((one) => one.id === commandId && hasFailed(one));
  }

  /** Nothing of the session stays on this device. */
  function end(): void {
    // Closing first marks the session as over, so that answers still on their way find it ended.
    close();
    story = null;
    set({ ...NOTHING, problem: translate('layout.remote-control-link-ended') });
  }

  function close(): void {
    // Leaves the store and the kept commands alone, so a reloaded page finds its messages again.
    isOver = true;
    clearTimeout(expiry);
    socket.close();
  }

  /** The cloud reports the expiry too, but a sleeping device may have missed that. */
  function watchExpiry(): void {
    clearTimeout(expiry);
    const left = timeLeft(get().session?.expires_at ?? '');
    // An expired link gets no timer, because that would fire at once and could do so again after
    // each check. The timer asks the cloud rather than ending the session by this device's clock.
    if (!isOver && left > 0) expiry = setTimeout(check, left);
  }

  /** The page may have missed the end of the link. */
  async function check(): Promise<void> {
    if (isOver || !get().session) return;
    try {
      const session = await getRemoteControlSession(access);
      if (isOver) return;
      set({ session });
      watchExpiry();
      await recover();
    } catch (error) {
      if (isRevokedSessionError(error)) end();
    }
  }

  async function send(
    type: RemoteCommandType,
    payload: Record<string, unknown>,
    content: string,
    question?: OpenAsk,
  ): Promise<void> {
    // Read before sending, because a task may begin while the answer is awaited.
    const lastRunId = get().tasks.at(-1)?.runId;
    try {
      const { command_id: id, status } = await sendRemoteControlCommand(access, type, payload);
      if (isOver) return;
      // The command may have come further since, and that is known already.
      const known = { id, status, content, type, lastRunId };
      set({ commands: mergeRemoteCommand(get().commands, known) });
      // The refusal can arrive by socket before this response. The question must then stay open.
      if (!question || isRefused(id)) return;
      const { runId, ask } = question;
      answered.set(id, { runId, askId: ask.id, text: content });
      story?.answer(runId, ask.id, content);
      publish();
    } catch (error) {
      if (isRevokedSessionError(error)) end();
      throw error;
    }
  }

  return {
    id: access.sessionId,
    store,
    close,
    /** Call this when the page comes back into view. Its socket may be dead although it looks open. */
    async wake(): Promise<void> {
      if (isOver) return;
      socket.reconnect();
      await check();
    },
    /** Returns the answers that were refused, each of them once. */
    takeBackAnswers(): string[] {
      // The mark is set in the stored commands, so a reload doesn't hand out the same answer
      // twice.
      const { commands } = get();
      const refused = commands.filter(isAnswerToGiveBack);
      if (refused.length === 0) return [];
      set({
        commands: commands.map((one) =>
          refused.includes(one) ? { ...one, isGivenBack: true } : one,
        ),
      });
      return refused.map(({ content }) => content);
    },
    /** The next message of the session. */
    say: (content: string) => send('user_message', { content, attachments: [] }, content),
    reply(question: OpenAsk, reply: string): Promise<void> {
      const { agent_name: agent, interaction } = question.ask;
      // Meanwhile another question may have taken the place of this one.
      const payload = { agent, reply, interaction_id: interaction?.interaction_id };
      return send('human_reply', payload, reply, question);
    },
    decide(question: OpenAsk, decision: Record<string, unknown>, label: string): Promise<void> {
      const { interaction_id, version = 0, action_digest } = question.ask.interaction ?? {};
      const payload = {
        run_id: question.runId,
        interaction_id,
        decision,
        expected_version: version,
        action_digest,
      };
      return send('interaction_decision', payload, label, question);
    },
    control: (type: 'skip_task' | 'stop', label: string) => send(type, {}, label),
    async extend(): Promise<void> {
      const { expires_at } = await extendRemoteControlSession(access, EXTENSION_SECONDS);
      // Read after the request, since the session may have changed or ended meanwhile.
      const { session } = get();
      if (session) set({ session: { ...session, expires_at } });
      watchExpiry();
    },
    // The device lets go once the cloud has agreed. If the request fails, the error goes to the
    // caller and the session stays.
    async revoke(): Promise<void> {
      await revokeRemoteControlSession(access);
      end();
    },
  };
}
