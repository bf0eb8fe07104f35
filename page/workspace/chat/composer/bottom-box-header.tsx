import { CircleHelp, FileText, X } from 'lucide-react';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { MarkDown } from '#page/kit/markdown/index.ts';

interface ContextItem {
  id: string;
  label: string;
  description?: string;
  kind?: 'file' | 'external-context' | 'agent' | 'operation' | 'other';
  removable?: boolean;
}

interface HeaderDetail {
  id: string;
  label: string;
  /** Shown verbatim. */
  content: string;
}

export interface BottomBoxHeaderProps {
  eyebrow?: string;
  title?: string;
  /** After its first paragraph the title shows a command or a file's text. */
  isTitleExact?: boolean;
  description?: string;
  contextItems?: ContextItem[];
  details?: HeaderDetail[];
  descriptionAsTitle?: boolean;
  descriptionAsMarkdown?: boolean;
  showQuestionIcon?: boolean;
  onRemoveContextItem?(id: string): void;
}

const TITLE_CLASS = 'break-words font-semibold text-ds-text-body-large';
const EXACT_CLASS = 'font-mono text-ds-text-meta';

/** Explains what the bottom box is asking for. Renders nothing when there is nothing to explain. */
export function BottomBoxHeader({
  eyebrow,
  title,
  isTitleExact = false,
  description,
  contextItems = [],
  details = [],
  descriptionAsTitle = false,
  descriptionAsMarkdown = false,
  showQuestionIcon = false,
  onRemoveContextItem,
}: BottomBoxHeaderProps) {
  const { t } = useTranslation();
  const id = useId();
  if (!eyebrow && !title && !description && contextItems.length + details.length === 0) return null;
  const [heading, ...more] = title?.split(/(?=\n\n)/) ?? [];
  const label = title ? `${id}-title` : eyebrow ? `${id}-eyebrow` : undefined;
  return (
    <section
      aria-labelledby={label}
      aria-label={label ? undefined : t('chat.input-context')}
      className="flex min-w-0 flex-col gap-1.5 text-ds-ink-default-default"
    >
      {eyebrow && (
        <p id={`${id}-eyebrow`} className="text-ds-ink-muted-default text-ds-text-meta">
          {eyebrow}
        </p>
      )}
      {title && (
        <div className="flex items-start gap-1.5">
          {showQuestionIcon && <CircleHelp aria-hidden className="mt-0.5 size-icon-md shrink-0" />}
          <p
            id={`${id}-title`}
            dir="auto"
            // A file's change can be long, and its blanks count.
            className={joinClassNames(
              TITLE_CLASS,
              'max-h-[40vh] min-w-0 overflow-y-auto whitespace-pre-wrap',
            )}
          >
            {heading}
            {more.length > 0 && (
              <span className={joinClassNames('font-normal', isTitleExact && EXACT_CLASS)}>
                {more.join('')}
              </span>
            )}
          </p>
        </div>
      )}
      {description &&
        (descriptionAsMarkdown ? (
          <MarkDown content={description} enableTypewriter={false} profile="compact" />
        ) : (
          <p
            dir="auto"
            className={
              descriptionAsTitle ? TITLE_CLASS : 'text-ds-ink-muted-default text-ds-text-meta'
            }
          >
            {description}
          </p>
        ))}
      <ContextChips items={contextItems} onRemove={onRemoveContextItem} />
      {details.map((detail) => (
        <details key={detail.id} className="text-ds-text-meta">
          <summary className="cursor-pointer text-ds-ink-muted-default">{detail.label}</summary>
          <pre className="mt-1 max-h-40 overflow-y-auto whitespace-pre-wrap break-words rounded-menu-row bg-ds-neutral-muted-default p-2 font-mono">
            {detail.content}
          </pre>
        </details>
      ))}
    </section>
  );
}

const CONTEXT_KIND_LABELS = {
  file: 'chat.timeline-file',
  'external-context': 'layout.context',
  agent: 'chat.agent',
  operation: 'chat.context-operation',
  other: 'layout.context',
} as const;

function ContextChips({
  items,
  onRemove,
}: {
  items: ContextItem[];
  onRemove: ((id: string) => void) | undefined;
}) {
  const { t } = useTranslation();
  if (items.length === 0) return null;
  return (
    <ul
      aria-label={t('chat.included-context')}
      className="flex max-h-24 flex-wrap gap-1 overflow-y-auto"
    >
      {items.map(({ id, kind = 'other', label, description, removable }) => (
        <li
          key={id}
          title={description || label}
          className="flex max-w-full items-center gap-1 rounded-menu-row bg-ds-neutral-muted-default px-2 py-0.5 text-ds-text-meta"
        >
          {kind === 'file' && <FileText aria-hidden className="size-icon-xs shrink-0" />}
          <span className="sr-only">
            {t('common.label-value', { label: t(CONTEXT_KIND_LABELS[kind]), value: '' })}
          </span>
          <span className="truncate">{label}</span>
          {removable && onRemove && (
            <IconButton
              label={t('chat.remove-context-item', { value: label })}
              className="-me-1.5"
              onClick={() => onRemove(id)}
            >
              <X aria-hidden />
            </IconButton>
          )}
        </li>
      ))}
    </ul>
  );
}
