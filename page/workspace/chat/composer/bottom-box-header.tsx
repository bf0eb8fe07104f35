import { useId } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';

export interface BottomBoxHeaderProps {
  eyebrow?: string;
  title?: string;
  /** After its first paragraph the title shows a command or a file's text. */
  isTitleExact?: boolean;
}

/** Explains what the bottom box is asking for. Renders nothing when there is nothing to explain. */
export function BottomBoxHeader({ eyebrow, title, isTitleExact = false }: BottomBoxHeaderProps) {
  const id = useId();
  if (!eyebrow && !title) return null;
  const [heading, ...more] = title?.split(/(?=\n\n)/) ?? [];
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
      {title && (
        <p
          id={`${id}-title`}
          dir="auto"
          // A file's change can be long, and its blanks count.
          className="max-h-[40vh] min-w-0 overflow-y-auto whitespace-pre-wrap break-words font-semibold text-ds-text-body-large"
        >
          {heading}
          {more.length > 0 && (
            <span
              dir={isTitleExact ? 'ltr' : undefined}
              className={joinClassNames(
                'font-normal',
                isTitleExact && 'font-mono text-ds-text-meta',
              )}
            >
              {more.join('')}
            </span>
          )}
        </p>
      )}
    </section>
  );
}
