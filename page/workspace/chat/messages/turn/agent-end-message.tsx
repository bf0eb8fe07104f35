/*
 * Shows an agent's report under a header button that folds it. The button and the fold share one
 * open state and are tied together by a generated id, which tells assistive technology what the
 * button controls. The message card inside has its typewriter effect turned off.
 */
import { ChevronDown } from 'lucide-react';
import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { AssistantMessageCard } from '../cards/assistant-message-card.tsx';
import { Fold } from '../cards/fold.tsx';

interface Props {
  id: string;
  /**
   * An absent or empty name falls back to the generic agent label in the header.
   */
  agentName?: string;
  content: string;
  attaches?: ChatAttachment[];
}

/** The final report of one agent in a workforce. */
export function AgentEndMessage({ id, agentName, content, attaches }: Props) {
  const { t } = useTranslation();
  // `useId` keeps the id distinct when several reports are on the page, so each button refers to
  // its own body.
  const bodyId = useId();
  // Kept in this component only, so a report that is mounted again starts open.
  const [isOpen, setIsOpen] = useState(true);
  return (
    <section className="rounded-card border border-ds-hairline-subtle-default">
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={bodyId}
        onClick={() => setIsOpen(!isOpen)}
        className={joinClassNames(
          'flex w-full cursor-pointer items-center gap-2 rounded-card px-4 py-2.5 text-start font-medium text-ds-text-base',
          FOCUS_RING_CLASS,
          '-outline-offset-2',
        )}
      >
        <span className="min-w-0 flex-1 truncate">{agentName || t('chat.agent')}</span>
        <IconGlyph
          icon={ChevronDown}
          className={joinClassNames(
            'text-ds-ink-subtle-default transition-[rotate] duration-200 motion-reduce:transition-none',
            isOpen && 'rotate-180',
          )}
        />
      </button>
      <Fold id={bodyId} open={isOpen}>
        <div className="border-ds-hairline-subtle-default border-t px-4 py-3">
          <AssistantMessageCard id={id} content={content} attaches={attaches} typewriter={false} />
        </div>
      </Fold>
    </section>
  );
}
