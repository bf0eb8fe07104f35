import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { readRequest } from '#page/foundation/trigger-context.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { MarkDown } from '#page/kit/markdown/index.ts';
import { type ChatMessage, type ChatTask, splitApproval } from '#page/run-engine/chat/index.ts';
import type { RemoteSession } from './remote-session.ts';
import { findUnseenMessages } from './sent-commands.ts';
import { TaskWork } from './task-work.tsx';
import { VerbatimDetails } from './verbatim-details.tsx';

/** Kept low, because phones have to draw them all. */
const TASKS_SHOWN = 10;
const END_SLACK_PX = 80;
/** More than eight lines. */
const MOST_CONTEXT = 2000;

/** The session's messages and work. Follows the end while the user is there. */
export function TaskList({ session }: { session: RemoteSession }) {
  const { t } = useTranslation();
  const tasks = useStore(session.store, (state) => state.tasks);
  const unseen = useStore(session.store, useShallow(findUnseenMessages));
  const [limit, setLimit] = useState(TASKS_SHOWN);
  const [count, setCount] = useState(tasks.length);
  const area = useRef<HTMLElement>(null);
  const isAtEnd = useRef(true);

  if (tasks.length !== count) {
    setCount(tasks.length);
    // The user may be reading the first one that is shown. Another session may have fewer.
    if (!isAtEnd.current) setLimit(Math.max(TASKS_SHOWN, limit + tasks.length - count));
  }

  const stick = useCallback(() => {
    const { current } = area;
    // What the user has selected stays where it is.
    const isFollowing = isAtEnd.current && getSelection()?.isCollapsed !== false;
    if (current && isFollowing) current.scrollTop = current.scrollHeight;
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever was added moves the end.
  useLayoutEffect(stick, [tasks, unseen.length]);
  // The on-screen keyboard and the buttons of a question take room from it.
  useEffect(() => {
    const observer = new ResizeObserver(stick);
    if (area.current) observer.observe(area.current);
    return () => observer.disconnect();
  }, [stick]);

  const follow = () => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = area.current ?? {};
    isAtEnd.current = scrollHeight - scrollTop - clientHeight < END_SLACK_PX;
  };
  return (
    <section
      ref={area}
      onScroll={follow}
      className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto overscroll-contain p-4 text-ds-text-title"
    >
      {tasks.length > limit && (
        <Button variant="ghost" size="lg" onClick={() => setLimit(limit + TASKS_SHOWN)}>
          {t('layout.remote-control-show-earlier')}
        </Button>
      )}
      {tasks.length + unseen.length === 0 && (
        <p className="m-auto text-ds-ink-muted-default">
          {t('layout.remote-control-events-empty')}
        </p>
      )}
      {tasks.slice(-limit).map(({ runId, task }) => (
        <Task key={runId} task={task} />
      ))}
      {unseen.map(({ id, content, status }) => (
        <Said key={id} text={content}>
          {t(
            status === 'completed'
              ? 'layout.remote-control-message-waits'
              : 'layout.remote-control-message-on-its-way',
          )}
        </Said>
      ))}
    </section>
  );
}

function Task({ task }: { task: ChatTask }) {
  const { t } = useTranslation();
  const [question, ...others] = task.messages;
  const isInterrupted = task.durableRunStatus === 'interrupted';
  return (
    <article className="flex flex-col gap-3">
      {question && <Message message={question} />}
      <TaskWork task={task} />
      {others.map((message) => (
        <Message key={message.id} message={message} />
      ))}
      {task.answerDraft && <Message key={task.answerDraft.id} message={task.answerDraft} />}
      {task.status === 'finished' && (isInterrupted || task.messages.at(-1)?.role === 'user') && (
        <p className="text-ds-ink-muted-default">
          {isInterrupted ? t('chat.run-interrupted-title') : t('chat.run-no-final-response')}
        </p>
      )}
    </article>
  );
}

function Message({ message }: { message: ChatMessage }) {
  const { t } = useTranslation();
  const { role, content, isFailure, interaction } = message;
  // The message of a plan has no text, because `TaskWork` shows the plan.
  if (!content.trim()) return null;
  if (role === 'user') return <Said text={content} />;
  const isApproval = interaction?.interaction_type === 'approval';
  const { title, details } = isApproval ? splitApproval(content) : { title: content };
  return (
    <div
      className={joinClassNames(
        'flex min-w-0 flex-col gap-2 break-words',
        isFailure && 'text-ds-error-text',
      )}
    >
      {isApproval ? (
        <ApprovalQuestion text={title} aboutAlways={interaction.about_always} />
      ) : (
        <MarkDown
          content={title}
          enableTypewriter={false}
          // The files are on another computer, so that only descriptions of images can be shown.
          contentBasePath="/"
          className="text-[16px]! leading-[25px]!"
        />
      )}
      {isApproval && interaction.purpose && (
        <p>
          <span className="text-ds-ink-muted-default">{t('chat.control-purpose')}</span>{' '}
          <bdi>{interaction.purpose}</bdi>
        </p>
      )}
      {details && <VerbatimDetails text={details} />}
    </div>
  );
}

/** Its first line asks, and the others explain the answers. No sign in the names that it contains is Markdown. */
function ApprovalQuestion({ text, aboutAlways }: { text: string; aboutAlways?: string }) {
  // A link doesn't offer that answer.
  const [question, ...explanations] = text.split('\n').filter((line) => line !== aboutAlways);
  return (
    <div dir="auto" className="wrap-anywhere">
      <p className="font-semibold">{question}</p>
      <p className="whitespace-pre-wrap text-ds-ink-muted-default text-ds-text-body-large empty:hidden">
        {explanations.join('\n')}
      </p>
    </div>
  );
}

/** The user's own words, on whichever device they were written. */
function Said({ text, children }: { text: string; children?: string }) {
  const { words, context } = readRequest(text, MOST_CONTEXT);
  return (
    <div className="ms-10 flex flex-col items-end gap-1">
      <div className="flex max-w-full flex-col gap-2 whitespace-pre-wrap break-words rounded-card bg-ds-neutral-muted-default px-3 py-2">
        {words && <p dir="auto">{words}</p>}
        {context && (
          <p dir="auto" className="line-clamp-8 text-ds-ink-muted-default text-ds-text-body-large">
            {context}
          </p>
        )}
      </div>
      {children && <span className="text-ds-ink-muted-default text-ds-text-meta">{children}</span>}
    </div>
  );
}
