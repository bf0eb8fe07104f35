import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { CompactMarkdown } from './compact-markdown.tsx';

interface Props {
  description?: string;
  input?: string;
  output?: string;
  inputLabel?: string;
  outputLabel?: string;
  showEmptyFields?: boolean;
  showEmptyInput?: boolean;
  showEmptyOutput?: boolean;
  emptyInputText?: string;
  emptyOutputText?: string;
  children?: ReactNode;
  className?: string;
  /** "code-scroll" shows the texts verbatim in a scrolling box. */
  appearance?: 'default' | 'code-scroll';
}

/** What a tool was given and what it returned. */
export function RequestResponseDetails({
  description,
  input = '',
  output = '',
  inputLabel,
  outputLabel,
  showEmptyFields = false,
  showEmptyInput = showEmptyFields,
  showEmptyOutput = showEmptyFields,
  emptyInputText,
  emptyOutputText,
  children,
  className,
  appearance = 'default',
}: Props) {
  const { t } = useTranslation();
  const sections = [
    {
      part: 'input',
      isShown: input || showEmptyInput || showEmptyFields,
      label: inputLabel ?? t('chat.request'),
      text: input,
      emptyText: emptyInputText ?? t('chat.no-request-recorded'),
    },
    {
      part: 'output',
      isShown: output || showEmptyOutput || showEmptyFields,
      label: outputLabel ?? t('chat.response'),
      text: output,
      emptyText: emptyOutputText ?? t('chat.no-response-recorded'),
    },
  ].filter(({ isShown }) => isShown);
  if (sections.length === 0 && !description && !children) return null;

  const isCode = appearance === 'code-scroll';
  return (
    <div
      className={joinClassNames(
        'flex flex-col',
        isCode
          ? 'max-h-[300px] gap-3 overflow-y-auto rounded-field border border-ds-hairline-subtle-default p-3'
          : 'gap-1.5',
        className,
      )}
    >
      {isCode && description && (
        <p className="whitespace-pre-wrap text-ds-ink-muted-default text-ds-text-base">
          {description}
        </p>
      )}
      {sections.map(({ part, label, text, emptyText }) => (
        <section
          key={part}
          data-tool-part={part}
          data-empty={text ? undefined : ''}
          className={joinClassNames(
            !isCode && 'rounded-field bg-ds-neutral-default-default/60 px-3 py-2',
          )}
        >
          <h5
            className={joinClassNames(
              'mb-1 text-ds-ink-subtle-default text-ds-text-meta',
              !isCode && 'text-[10px] uppercase tracking-wider',
            )}
          >
            {label}
          </h5>
          {isCode && (
            <pre className="wrap-anywhere whitespace-pre-wrap font-mono text-ds-code-small">
              {text || emptyText}
            </pre>
          )}
          {!isCode &&
            (text ? (
              <CompactMarkdown content={text} enableTypewriter={false} />
            ) : (
              <p className="text-ds-ink-subtle-default text-ds-text-meta">{emptyText}</p>
            ))}
        </section>
      ))}
      {children}
    </div>
  );
}
