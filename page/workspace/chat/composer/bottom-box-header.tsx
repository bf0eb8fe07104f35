import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { VerbatimBox, VerbatimLines } from '#page/kit/components/verbatim-text.tsx';
import { CompactMarkdown } from '../messages/cards/compact-markdown.tsx';
import { ChangedLines } from './approval/changed-lines.tsx';

export interface BottomBoxHeaderProps {
  eyebrow?: string;
  title?: string;
  /** What agents ask in their own words is Markdown. */
  isTitleMarkdown?: boolean;
  /** Of the action, in the agent's own words. */
  purpose?: string;
  /** A command, or the lines of a file that change. Shown as it is. */
  details?: string;
  isChange?: boolean;
}

const TITLE_CLASS = 'wrap-anywhere max-h-[40vh] min-w-0 overflow-x-hidden overflow-y-auto';

/** Explains what the bottom box is asking for. Renders nothing when there is nothing to explain. */
export function BottomBoxHeader(props: BottomBoxHeaderProps) {
  const { eyebrow, title, isTitleMarkdown = false, purpose, details, isChange = false } = props;
  const { t } = useTranslation();
  const id = useId();
  if (!eyebrow && !title) return null;
  const [heading, ...rest] = title?.split('\n') ?? [];
  return (
    <section
      aria-labelledby={title ? `${id}-title` : `${id}-eyebrow`}
      className="flex min-w-0 flex-col gap-1.5 text-ds-ink-default-default"
    >
      {eyebrow && (
        <p id={`${id}-eyebrow`} className="text-ds-ink-muted-default text-ds-text-meta">
          {eyebrow}
        </p>
      )}
      {title && isTitleMarkdown && (
        <div id={`${id}-title`} className={`${TITLE_CLASS} [&_p:first-child]:font-semibold`}>
          <CompactMarkdown content={title} className="text-ds-text-body-large" />
        </div>
      )}
      {title && !isTitleMarkdown && (
        <p
          id={`${id}-title`}
          dir="auto"
          className={`${TITLE_CLASS} whitespace-pre-wrap font-semibold text-ds-text-body-large`}
        >
          {heading}
          {rest.length > 0 && (
            <span className="block font-normal text-ds-ink-muted-default text-ds-text-base">
              {rest.join('\n')}
            </span>
          )}
        </p>
      )}
      {purpose && (
        <p className="wrap-anywhere text-ds-text-base">
          <span className="text-ds-ink-muted-default">{t('chat.control-purpose')}</span>{' '}
          <bdi>{purpose}</bdi>
        </p>
      )}
      {details && (
        <VerbatimBox
          // The next one is read from its beginning.
          key={details}
          dir="ltr"
          className={joinClassNames(
            'max-h-40 bg-ds-neutral-default-default px-2 text-ds-text-meta',
            !isChange && 'py-2',
          )}
        >
          {isChange ? <ChangedLines text={details} /> : <VerbatimLines text={details} />}
        </VerbatimBox>
      )}
    </section>
  );
}
