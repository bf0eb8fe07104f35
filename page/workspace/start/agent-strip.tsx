/*
 * Lays out the agents in one row beside a button that adds another. A single ref to the list is
 * shared by the overflow measurement, the scrolling and the keyboard focus. When the measurement
 * finds something hidden on either side, two buttons appear above the row, and a click on one
 * moves the list by one card, which in turn triggers the next measurement.
 */
import { ChevronLeft, ChevronRight, type LucideIcon, Plus } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { watchContentSize } from '#page/kit/components/content-size.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { useListFocus } from '#page/kit/use-list-focus.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { type AgentActions, AgentCard } from './agent-card.tsx';

interface Props {
  sortedAgents: TaskAgent[];
  activeAgentId?: string;
  actionsFor: (agent: TaskAgent) => AgentActions;
  onAddWorker: () => void;
}

/** The workforce in a single row, which scrolls if it is too long. */
export function AgentStrip({ sortedAgents, activeAgentId, actionsFor, onAddWorker }: Props) {
  const { t } = useTranslation();
  const viewport = useRef<HTMLUListElement>(null);
  const { canScrollLeft, canScrollRight } = useOverflow(viewport);
  const canScroll = canScrollLeft || canScrollRight;
  const isMotionReduced = useReducedMotionPreference();
  // Each list item reports the focus of the card inside it, which works because focus events
  // bubble in React.
  const { setFocusedId } = useListFocus(viewport, sortedAgents, ({ agent_id }) => agent_id);

  // Moves by the distance between the first two cards, so the gap is included: cards of 40 px with
  // a gap of 8 px give a step of 48 px. A single card has no neighbour, so its own width is used,
  // and an empty list doesn't scroll.
  function scroll(direction: 1 | -1): void {
    const list = viewport.current;
    const [first, second] = list?.children ?? [];
    if (!list || !first) return;
    const left = first.getBoundingClientRect().left;
    // In a right-to-left list the second card is to the left of the first, and the difference is
    // negative. Without its absolute value the buttons would scroll the wrong way.
    const step = second ? Math.abs(second.getBoundingClientRect().left - left) : first.clientWidth;
    list.scrollBy({ left: direction * step, behavior: isMotionReduced ? 'auto' : 'smooth' });
  }

  return (
    // Makes room for the scroll buttons.
    <div className={joinClassNames('flex min-w-0 items-center gap-2', canScroll && 'pt-8')}>
      <TooltipButton label={t('triggers.add')} variant="secondary" size="xl" onClick={onAddWorker}>
        <Plus aria-hidden />
      </TooltipButton>
      <div className="relative min-w-0 max-w-[calc(100vw-3rem)]">
        <ul
          ref={viewport}
          aria-label={t('layout.aiWorkforce')}
          // The padding makes room for focus rings.
          className="-m-1 flex gap-2 overflow-x-auto p-1 [scrollbar-width:none]"
        >
          {sortedAgents.map((agent) => (
            <li
              key={agent.agent_id}
              data-item={agent.agent_id}
              onFocus={() => setFocusedId(agent.agent_id)}
              className="flex shrink-0"
            >
              <AgentCard
                agent={agent}
                isActive={agent.agent_id === activeAgentId}
                actions={actionsFor(agent)}
              />
            </li>
          ))}
        </ul>
        {canScroll && (
          <>
            <ScrollButton
              icon={ChevronLeft}
              label={t('layout.workspace-agents-scroll-left')}
              disabled={!canScrollLeft}
              onClick={() => scroll(-1)}
              className="left-0"
            />
            <ScrollButton
              icon={ChevronRight}
              label={t('layout.workspace-agents-scroll-right')}
              disabled={!canScrollRight}
              onClick={() => scroll(1)}
              className="right-0"
            />
          </>
        )}
      </div>
    </div>
  );
}

/**
 * Tells on which sides of the screen, not of the reading direction, content is hidden. It measures
 * again when the size changes and when the list scrolls, since either can change the answer.
 */
function useOverflow(viewport: RefObject<HTMLElement | null>) {
  // Kept as booleans and not as offsets, so the many events of one scroll don't each cause a
  // render.
  const [canScrollLeft, setCanScrollLeft] = useState(false);
  const [canScrollRight, setCanScrollRight] = useState(false);
  useEffect(() => {
    const list = viewport.current;
    if (!list) return;
    const measure = () => {
      const hidden = list.scrollWidth - list.clientWidth;
      // Counted from the start of the list, which may be on the right.
      const isMirrored = getComputedStyle(list).direction === 'rtl';
      // In a right-to-left list scrollLeft is 0 at the start and negative from there. With 300 px
      // hidden, 0 gives 300 px on the left, and -300 gives 0.
      const hiddenLeft = isMirrored ? hidden + list.scrollLeft : list.scrollLeft;
      // Allows for rounding errors.
      setCanScrollLeft(hiddenLeft > 1);
      // With 300 px hidden, a list that stops at 299.5 counts as being at its end. With nothing
      // hidden, 0 < -1 is false too.
      setCanScrollRight(hiddenLeft < hidden - 1);
    };
    const stopWatching = watchContentSize(list, measure);
    list.addEventListener('scroll', measure, { passive: true });
    return () => {
      stopWatching();
      list.removeEventListener('scroll', measure);
    };
  }, [viewport]);
  return { canScrollLeft, canScrollRight };
}

interface ScrollButtonProps {
  icon: LucideIcon;
  label: string;
  disabled: boolean;
  onClick: () => void;
  className: string;
}

/**
 * Sits above the row, in the room that the strip's padding makes. At the end of the list the
 * button is disabled but stays, as long as the other direction can still scroll.
 */
function ScrollButton({ icon: Icon, className, ...button }: ScrollButtonProps) {
  return (
    <TooltipButton
      {...button}
      tooltip={{ variant: 'instant' }}
      variant="secondary"
      size="xs"
      buttonRadius="full"
      className={joinClassNames('absolute bottom-full mb-2', className)}
    >
      <Icon aria-hidden />
    </TooltipButton>
  );
}
