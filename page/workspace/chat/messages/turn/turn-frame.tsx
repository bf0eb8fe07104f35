import { type ReactNode, use, useEffect, useRef, useState } from 'react';
import { ArrivingHistory } from '../list/arriving-history.ts';
import { canDrawAhead, drawAhead } from './draw-ahead.ts';
import '../messages.css';

interface Props {
  taskId: string;
  queryId: string;
  /** Whether this turn represents its task when another screen links to it. */
  hasTaskCard?: boolean;
  query?: string;
  answers: readonly { id: string; content: string }[];
  children: ReactNode;
}

/**
 * Far from the visible area, a turn is plain text that the browser doesn't lay out: it can be
 * searched and read aloud, and costs next to nothing.
 */
export function TurnFrame({ taskId, queryId, hasTaskCard, query, answers, children }: Props) {
  const frame = useRef<HTMLElement>(null);
  const history = use(ArrivingHistory).current;
  const [isNear, setIsNear] = useState(() => !history || history.has(taskId) || !canDrawAhead());
  const [isEntering] = useState(!history);
  const [height] = useState(() => estimateHeight(answers));
  useEffect(() => {
    if (!isNear && frame.current) return drawAhead(frame.current, () => setIsNear(true));
  }, [isNear]);
  return (
    <article
      ref={frame}
      data-query-id={queryId}
      data-task-card={hasTaskCard ? '' : undefined}
      className={`flex flex-col gap-3 px-4 py-3 [content-visibility:auto] ${isEntering ? 'chat-enter' : ''}`}
      style={{ containIntrinsicBlockSize: `auto ${height}px` }}
    >
      {isNear ? (
        children
      ) : (
        <>
          {query && <p data-user-query-anchor="">{query}</p>}
          {answers.map(({ id, content }) => (
            <p key={id}>{content}</p>
          ))}
        </>
      )}
    </article>
  );
}

/** Accurate enough for the scroll bar until the turn has been visible. */
function estimateHeight(answers: Props['answers']): number {
  const lines = answers.reduce(
    (sum, { content }) => sum + content.length / 75 + content.split('\n').length / 2,
    0,
  );
  return Math.round(160 + lines * 22);
}
