import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { findLiveAsk, getPlanState } from './composer/bottom-box-state.ts';
import { secondsUntil } from './composer/plan-bar.tsx';
import { useActiveTask } from './use-active-task.ts';

/** After it has been read out, the text is removed: it is on the page already. */
const READING_MS = 2000;

/** Some two minutes of listening. Laying out a whole report unseen would hold the page up. */
const MOST_SPOKEN_CHARS = 2000;

/** Announces agents' questions, plans and answers to screen readers. Approvals announce themselves. */
export function SpokenMessages({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const question = useActiveTask(findQuestion);
  const plan = useActiveTask(findPlan);
  const startsAt = useActiveTask((task) => task?.autoConfirmDeadline);
  // Only that of the beginning: a countdown would be read out again and again.
  const seconds = useMemo(() => (startsAt ? secondsUntil(startsAt) : 0), [startsAt]);
  const answer = useActiveTask(findAnswer);
  const isLoading = useProjectStore((state) => state.historyLoadingProjectIds[projectId]);
  const isAwaited = useActiveTask((task) => task?.hasMessages && task.status !== 'finished');
  // The answers of a session that was opened to read it aren't news.
  const [hasAsked, setHasAsked] = useState(false);
  if (isAwaited && !isLoading && !hasAsked) setHasAsked(true);
  return (
    <div className="sr-only">
      <Spoken
        urgency="assertive"
        text={
          question &&
          t('common.label-value', { label: t('chat.control-input-required'), value: question })
        }
      />
      <Spoken
        urgency="assertive"
        text={
          startsAt && plan
            ? t('common.label-value', {
                label: t('chat.subtasks-planning'),
                value: `${plan}\n${t('chat.auto-start-in', { seconds })}`,
              })
            : undefined
        }
      />
      <Spoken
        urgency="polite"
        text={
          hasAsked && answer && t('common.label-value', { label: t('chat.agent'), value: answer })
        }
      />
    </div>
  );
}

interface SpokenProps {
  urgency: 'assertive' | 'polite';
  text: string | false | undefined;
}

function Spoken({ urgency, text }: SpokenProps) {
  const [heard, setHeard] = useState<typeof text>();
  // What comes next may have the same words.
  if (!text && heard) setHeard(undefined);
  useEffect(() => {
    const timer = setTimeout(() => setHeard(text), READING_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return <p aria-live={urgency}>{text !== heard && text}</p>;
}

function findQuestion(task: ChatTask | undefined): string | undefined {
  const ask = findLiveAsk(task);
  if (!ask || ask.interaction?.interaction_type === 'approval') return undefined;
  return withoutMarkdown(ask.interaction?.question || ask.content);
}

function findPlan(task: ChatTask | undefined): string | undefined {
  if (!task || getPlanState(task) !== 'confirm') return undefined;
  return task.taskInfo.map(({ content }) => content).join('\n');
}

/** Also tells why there is none. */
function findAnswer(task: ChatTask | undefined): string | undefined {
  if (task?.status !== 'finished') return undefined;
  const end = task.messages.findLast(
    (message) => message.content && (message.step === 'end' || message.isFailure),
  );
  return end && withoutMarkdown(end.content.slice(0, MOST_SPOKEN_CHARS));
}

function withoutMarkdown(text: string): string {
  return text.replace(LINK, '$1').replace(MARKS, '');
}

/** Of links and images only the text is read out. */
const LINK = /!?\[([^\]]*)\]\([^)]*\)/g;

/** Tags and Markdown syntax, which would only disturb when read aloud. */
const MARKS = /<\/?\w+>|[*`#|]|^\s*[->]\s/gm;
