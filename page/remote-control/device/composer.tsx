/*
 * Shows the input area of a remote session and decides whether typed words answer the open
 * question or are the next message. That depends on what the draft was meant for when it was
 * begun, not on what is open when it is sent. Buttons for choices and for sending again go through
 * the same act as the form, so only one request runs at a time. Sent words leave the field, and
 * returned answers enter it, only while nothing is being sent or composed.
 */
import { ArrowUp, LoaderCircle, RotateCw } from 'lucide-react';
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { isRecord } from '#api/json.ts';
import { type Translate, translate } from '#page/foundation/texts/translation.ts';
import { Button, LATE_CLICKS_CLASS, SENTENCE_BUTTON_CLASS } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { ScrollBox } from '#page/kit/components/scroll-box.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { isAllSelected } from '#page/kit/editable-text.ts';
import { FormerTexts } from '#page/kit/former-texts.ts';
import { useMediaQuery } from '#page/kit/media-query.ts';
import { useRepeatedSending } from '#page/kit/use-repeated-sending.ts';
import {
  approvalScopesOf,
  type InteractionRequest,
  optionsOf,
} from '#page/run-engine/chat/index.ts';
import { findOpenAsk } from '#page/run-engine/control/index.ts';
import type { OpenAsk, RemoteSession } from './remote-session.ts';
import {
  describeRemoteFailure,
  findTrouble,
  isAnswerToGiveBack,
  type RemoteCommandEntry,
  remoteControlErrorText,
} from './sent-commands.ts';
import type { ToldTask } from './session-story.ts';
import { VerbatimDetails } from './verbatim-details.tsx';
import { withoutMarks } from './without-marks.ts';

const DRAFT_KEY = 'quelix:remote-control-draft';

interface Props {
  session: RemoteSession;
  isOnline: boolean;
}

/** Sends what the user types: the answer to an open question, or else the next message. */
export function Composer({ session, isOnline }: Props) {
  const { t } = useTranslation();
  const tasks = useStore(session.store, (state) => state.tasks);
  const trouble = useStore(session.store, (state) => findTrouble(state.commands));
  const [{ text, meant }, setDraft] = useDraft(session.id);
  /** What has been sent but still stands in the field. */
  const [sent, setSent] = useState('');
  const [isSending, setIsSending] = useState(false);
  const [isComposing, setIsComposing] = useState(false);
  // A ref, because it is set before an input and used up by the change that follows, without a
  // render in between.
  const isAllReplaced = useRef(false);
  // Made once and kept across renders, so an undo can find out what an earlier text was meant for.
  const [former] = useState(() => new FormerTexts<Draft['meant']>());
  const isRepeated = useRepeatedSending();
  // On-screen keyboards have no other key for a new line.
  const hasKeyboard = useMediaQuery('(pointer: fine)');
  const question = findQuestion(tasks);
  const isApproval = question?.ask.interaction?.interaction_type === 'approval';
  // Approvals are answered with buttons. Words that are begun while one is open therefore have no
  // question and go out as a message.
  const asked =
    question && !isApproval ? { runId: question.runId, askId: question.ask.id } : undefined;
  const isAnswerBack = useStore(session.store, (state) => state.commands.some(isAnswerToGiveBack));

  // An input method would write its word twice if the text changed around it.
  const isFree = !isSending && !isComposing;
  // Cuts the sent words from the front: with 'Green' sent and 'Green and then' in the field, 'and
  // then' is left. The rest has no question and counts as the next message. If the user has
  // changed the beginning, the draft stays as it is.
  useEffect(() => {
    if (!isFree || !sent) return;
    setSent('');
    // The user may have gone on typing behind it.
    setDraft((now) =>
      now.text.startsWith(sent) ? { text: now.text.slice(sent.length).trimStart() } : now,
    );
  }, [isFree, sent, setDraft]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the question matters only at that moment.
  useEffect(() => {
    // Has to come after the effect above, so that the sent words are cut off before anything is
    // put in front of them. A text that was already begun keeps its meaning; in an empty field,
    // the returned answer is meant for the question that is open now.
    if (!isFree || !isAnswerBack) return;
    const answers = session.takeBackAnswers();
    setDraft((now) => ({
      text: [...answers, now.text].filter(Boolean).join('\n\n'),
      meant: now.text ? now.meant : asked,
    }));
  }, [isFree, isAnswerBack, session, setDraft]);

  // Looks at the selection before the input, since the browser has already replaced it when the
  // change arrives.
  const beforeInput = ({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>) => {
    const { value, selectionStart: start, selectionEnd: end } = currentTarget;
    isAllReplaced.current = isAllSelected(value, { start, end });
  };
  const write = (written: string, event: Event) => {
    // Writing over everything counts as beginning anew. If 'Then write' is selected and replaced
    // by 'The', last is empty, and the new text takes the open question instead of staying a
    // message.
    const last = isAllReplaced.current ? '' : text;
    isAllReplaced.current = false;
    // The emptying is told to the history as a step of its own, under the old meaning, before the
    // new text follows from nothing.
    if (text && !last) former.change(text, last, meant, false);
    const known = former.change(last, written, meant, isUndoOrRedo(event));
    // A text that the history knows gets back the meaning it had. Any other keeps the current one
    // if it goes on from a text, and takes the open question if it starts from an empty field.
    if (known) setDraft({ text: written, meant: known.meaning });
    else setDraft((now) => ({ text: written, meant: last ? now.meant : asked }));
  };
  // Does nothing while offline or while another request runs. Errors end here as a toast, so
  // callers needn't wait for the promise, and the steps that follow a failed request in work are
  // skipped.
  const act = async (work: () => Promise<void>) => {
    if (isSending || !isOnline) return;
    setIsSending(true);
    try {
      await work();
    } catch (error) {
      toast.error(describeRemoteFailure(error, t('layout.remote-control-send-failed')));
    } finally {
      setIsSending(false);
    }
  };
  const send = (event?: SyntheticEvent) => {
    event?.preventDefault();
    const words = text.trim();
    if (!words || isRepeated(words)) return;
    // The question that the words were written for isn't the open one any more. The draft loses
    // its meaning but keeps its words, so this check lets the next attempt pass as a message.
    if (meant && meant.askId !== question?.ask.id) {
      // The words would begin a task. Whoever wants that sends them again.
      setDraft({ text });
      // If the task of that question has finished, nothing waits for an answer; otherwise the task
      // goes on and only the question is gone.
      const isOver = tasks.some(
        ({ runId, task }) => runId === meant.runId && task.status === 'finished',
      );
      const reason = isOver
        ? 'chat.no-longer-waiting'
        : 'layout.remote-control-error-answered-elsewhere';
      toast.info(t(reason));
      return;
    }
    void act(async () => {
      // An open question alone isn't enough: words that were begun before it came have no meaning
      // set and go to say.
      await (question && meant ? session.reply(question, words) : session.say(words));
      // Keeps the text untrimmed, because the effect compares it with the start of the field,
      // where ' Green' doesn't begin with 'Green'. It isn't reached if sending fails, so the words
      // stay.
      setSent(text);
    });
  };

  // During an approval the prompt asks for a follow-up, since that is what typed words become
  // then.
  const prompt =
    question && !isApproval
      ? withoutMarks(question.ask.content) || t('layout.remote-control-reply-placeholder')
      : t('layout.remote-control-follow-up-placeholder');
  const placeholder = isOnline ? prompt : t('layout.remote-control-desktop-offline');
  return (
    <footer className="flex shrink-0 flex-col gap-2 border-ds-hairline-subtle-default border-t border-solid px-4 pt-3 pb-[max(12px,env(safe-area-inset-bottom))]">
      {trouble && (
        <Trouble
          command={trouble}
          onResend={() => void act(() => session.say(trouble.content))}
          isOnline={isOnline}
          isSending={isSending}
        />
      )}
      {question && (
        <Choices
          // What answered one question must not answer the next.
          key={question.ask.id}
          question={question}
          session={session}
          act={act}
          isOnline={isOnline}
          isSending={isSending}
        />
      )}
      <form onSubmit={send} className="flex items-end gap-2">
        <Textarea
          rows={2}
          dir="auto"
          value={text}
          aria-label={placeholder}
          placeholder={placeholder}
          onBeforeInput={beforeInput}
          onChange={({ target, nativeEvent }) => write(target.value, nativeEvent)}
          onCompositionStart={(event) => {
            // The first change of a composition replaces the selection too, so it is looked at
            // here as well.
            beforeInput(event);
            setIsComposing(true);
          }}
          onCompositionEnd={() => setIsComposing(false)}
          onEnter={hasKeyboard ? send : undefined}
          // Phones zoom in on fields with a smaller font.
          className="min-w-0 flex-1 resize-none text-[16px]!"
        />
        <IconButton
          type="submit"
          variant="primary"
          size="xl"
          label={t('layout.send')}
          disabled={!isOnline || !text.trim()}
          isBusy={isSending}
          // Keeps the on-screen keyboard open.
          onPointerDown={(event) => event.preventDefault()}
        >
          {isSending ? (
            <LoaderCircle aria-hidden className="animate-spin" />
          ) : (
            <ArrowUp aria-hidden />
          )}
        </IconButton>
      </form>
    </footer>
  );
}

/**
 * Changes that come with another kind of event count as typing.
 */
const isUndoOrRedo = (event: Event) =>
  event instanceof InputEvent && /^history(Undo|Redo)$/.test(event.inputType);

/**
 * Looks from the last task backwards, so the later of two waiting tasks is answered first.
 * Finished tasks are passed over even if they still hold a question.
 */
function findQuestion(tasks: readonly ToldTask[]): OpenAsk | undefined {
  const asking = tasks.findLast(({ task }) => task.status !== 'finished' && task.activeAsk);
  const ask = asking && findOpenAsk(asking.task);
  return ask && { runId: asking.runId, ask };
}

interface ChoicesProps {
  question: OpenAsk;
  session: RemoteSession;
  act(work: () => Promise<void>): Promise<void>;
  isOnline: boolean;
  isSending: boolean;
}

/** Answers that need no words. */
function Choices({ question, session, act, isOnline, isSending }: ChoicesProps) {
  const { t } = useTranslation();
  const { interaction } = question.ask;
  const isApproval = interaction?.interaction_type === 'approval';
  // A question without an interaction has neither buttons nor details and is answered with words.
  const choices = interaction ? choicesOf(interaction, t) : [];
  const details = interaction ? detailsOf(interaction) : [];
  return (
    <>
      {details.length > 0 && <VerbatimDetails text={details.join('\n')} />}
      {choices.length > 0 && (
        // The question and the field stay in view. The padding is for the focus ring.
        <ScrollBox
          className={joinClassNames(
            '-m-1 flex max-h-[40dvh] flex-wrap gap-2 p-1',
            LATE_CLICKS_CLASS,
          )}
        >
          {choices.map(({ label, decision }, index) => (
            <Button
              key={label}
              size="xl"
              variant={isApproval && index === 0 ? 'primary' : 'secondary'}
              disabled={!isOnline}
              isBusy={isSending}
              onClick={() => void act(() => session.decide(question, decision, label))}
              className={joinClassNames(
                SENTENCE_BUTTON_CLASS,
                // Those with long texts have a line of their own.
                'min-w-fit flex-1 justify-center py-2!',
              )}
            >
              {label}
            </Button>
          ))}
        </ScrollBox>
      )}
    </>
  );
}

function choicesOf(interaction: InteractionRequest, t: Translate) {
  if (interaction.interaction_type !== 'approval') {
    // An option without a value sends its label instead, so one labelled 'Tea' has the value
    // 'Tea'.
    return optionsOf(interaction).map(({ id, label, value = label }) => ({
      label,
      decision: { option_id: id, value },
    }));
  }
  // The desktop takes no yes from a link that would outlast it.
  const scopes = approvalScopesOf(interaction).filter((scope) => scope !== 'space');
  // The rejection comes last, whatever scopes are left: run and space give one button for run and
  // one to reject.
  return [
    ...scopes.map((scope) => ({
      label: t(`chat.control-approve-${scope}`),
      decision: { decision: 'approved', scope },
    })),
    { label: t('chat.control-reject'), decision: { decision: 'rejected', scope: 'once' } },
  ];
}

/** What exactly is approved, as far as the question doesn't say it. */
function detailsOf(interaction: InteractionRequest): string[] {
  const { operation, target_resources, display_arguments: given } = interaction;
  // An empty object would be shown as {}, so it counts as no arguments.
  const hasArguments = Object.keys(given ?? {}).length > 0;
  const shownArguments = hasArguments ? JSON.stringify(given, null, 2) : '';
  // Empty parts are dropped. If nothing remains, the list is empty and Choices shows no details.
  return [operation ?? '', ...(target_resources ?? []), shownArguments].filter(Boolean);
}

interface TroubleProps {
  command: RemoteCommandEntry;
  onResend(): void;
  isOnline: boolean;
  isSending: boolean;
}

function Trouble({ command, onResend, isOnline, isSending }: TroubleProps) {
  const { t } = useTranslation();
  // The button sends the content through say, as a new message, which fits no other type of
  // command.
  const { type, status } = command;
  // Sending it again might carry it out twice.
  const isResendable = type === 'user_message' && status !== 'outcome_unknown';
  return (
    <div
      role="alert"
      className="flex items-center gap-2 text-ds-error-text text-ds-text-body-large"
    >
      <span className="min-w-0 flex-1 break-words">{describeTrouble(command)}</span>
      {isResendable && (
        <Button
          size="lg"
          variant="secondary"
          disabled={!isOnline}
          isBusy={isSending}
          onClick={onResend}
        >
          <RotateCw aria-hidden />
          {t('layout.remote-control-resend')}
        </Button>
      )}
    </div>
  );
}

/**
 * An unknown outcome has its own text, as it can't be called a failure. An expired command gets a
 * fixed reason even if it has an error; any other shows its error, or its content if there is
 * none.
 */
function describeTrouble({ status, content, error }: RemoteCommandEntry): string {
  if (status === 'outcome_unknown') {
    return translate('layout.remote-control-outcome-unknown', { command: content });
  }
  const reason = error ? remoteControlErrorText(error) : content;
  return translate('layout.remote-control-send-error', {
    error: status === 'expired' ? translate('layout.remote-control-error-expired') : reason,
  });
}

/**
 * Holds ids instead of the question itself, so it can be stored as JSON. The askId shows whether
 * the question is still open, and the runId finds its task when it isn't.
 */
interface Draft {
  text: string;
  /** The question that was open when the user began to type. Without one, it is the next message. */
  meant?: { runId: string; askId: string };
}

/** Outlasts a reload: phones reload pages that were in the background. */
function useDraft(sessionId: string) {
  const key = `${DRAFT_KEY}:${sessionId}`;
  const [draft, setDraft] = useState(() => readDraft(key));
  useEffect(() => {
    try {
      // The meaning is stored along with the text, so a half-written answer is still an answer
      // after a reload.
      sessionStorage.setItem(key, JSON.stringify(draft));
    } catch {
      // This browser stores nothing.
    }
  }, [key, draft]);
  return [draft, setDraft] as const;
}

function readDraft(key: string): Draft {
  // Declared outside the try, because the last line needs the raw string when parsing fails. With
  // nothing stored it is empty, which JSON.parse refuses too, and the draft starts empty.
  let stored = '';
  try {
    stored = sessionStorage.getItem(key) ?? '';
    const draft = JSON.parse(stored);
    // Anything else that parses, such as 42, falls through and is taken as plain text.
    if (isRecord(draft) && typeof draft.text === 'string') return { ...draft, text: draft.text };
  } catch {
    // An earlier version stored only the text.
  }
  return { text: stored };
}
