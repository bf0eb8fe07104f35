import { useState } from 'react';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { findLiveAsk } from './composer/bottom-box-state.ts';
import { useActiveTask } from './use-active-task.ts';

/** Lets screen readers say what agents ask and answer. An approval speaks for itself. */
export function SpokenMessages() {
  const question = useActiveTask(findQuestion);
  const answer = useActiveTask(findAnswer);
  const isAtWork = useActiveTask((task) => task?.status === 'running');
  // The answers of a session that was opened to read it aren't news.
  const [hasWorked, setHasWorked] = useState(isAtWork);
  if (isAtWork && !hasWorked) setHasWorked(true);
  return (
    <div className="sr-only">
      <p aria-live="assertive">{question}</p>
      <p aria-live="polite">{hasWorked && answer}</p>
    </div>
  );
}

function findQuestion(task: ChatTask | undefined): string | undefined {
  const ask = findLiveAsk(task);
  if (!ask || ask.interaction?.interaction_type === 'approval') return undefined;
  return ask.interaction?.question || ask.content;
}

function findAnswer(task: ChatTask | undefined): string | undefined {
  if (task?.status !== 'finished') return undefined;
  const end = task.messages.findLast(({ step, content }) => step === 'end' && content);
  return end?.content.replace(MARKS, '');
}

/** Tags and the marks of Markdown, which nobody wants to hear. */
const MARKS = /<\/?\w+>|[*`#|]|^\s*[->]\s/gm;
