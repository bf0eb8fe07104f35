/*
 * Shows a connector's actions as a wrapping row of labels under a heading with their number. The
 * list is cut off at a fixed height, and its content is measured to find out whether anything is
 * hidden. Only then do the fade at the lower edge and the button for unfolding appear.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { watchContentSize } from '#page/kit/components/content-size.ts';

/**
 * In pixels. It is both the limit for measuring and the height of the folded box; if the two
 * differed, labels could be cut off without a button to show them.
 */
const COLLAPSED_HEIGHT = 200;

interface ActionListProps {
  actions: { label: string; description?: string }[];
}

/** What agents can do with a connector; a long list unfolds. */
export function ActionList({ actions }: ActionListProps) {
  const { t } = useTranslation();
  const id = useId();
  const list = useRef<HTMLUListElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  const [isLong, setIsLong] = useState(false);
  // Measures the list itself and not the box that clips it, so the result is the full height
  // whether folded or not, and the button stays after unfolding. What `watchContentSize` returns
  // becomes the effect's cleanup.
  useEffect(() => {
    const element = list.current;
    if (!element) return;
    return watchContentSize(element, () => setIsLong(element.scrollHeight > COLLAPSED_HEIGHT));
  }, []);

  // A list of 260 pixels is cut to 200 and fades out; one of exactly 200 fits and gets no button.
  // The height limit doesn't wait for the measurement, so a long list doesn't first appear in full
  // and then shrink.
  return (
    <section aria-labelledby={id} className="flex flex-col gap-ds-8">
      <h2
        id={id}
        className="flex items-center gap-ds-8 font-semibold text-ds-ink-default-default text-ds-text-base"
      >
        {t('connectors.supported-actions')}
        <Badge variant="secondary" size="xs" className="px-1.5">
          {actions.length}
        </Badge>
      </h2>
      <div
        className={joinClassNames(
          'relative overflow-hidden',
          isLong &&
            !isExpanded &&
            '[mask-image:linear-gradient(to_bottom,black_calc(100%-48px),transparent)]',
        )}
        style={{ maxHeight: isExpanded ? undefined : COLLAPSED_HEIGHT }}
      >
        <ul ref={list} className="flex flex-wrap gap-ds-6">
          {actions.map(({ label, description }, index) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: two actions may have the same name.
              key={index}
              title={description}
              className="max-w-full truncate rounded-full bg-ds-neutral-default-default px-ds-12 py-1 text-ds-ink-default-default text-ds-text-meta"
            >
              {label}
            </li>
          ))}
        </ul>
      </div>
      {isLong && (
        <Button
          variant="text"
          size="xs"
          aria-expanded={isExpanded}
          className="self-start"
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {t(isExpanded ? 'connectors.show-less' : 'connectors.show-more')}
        </Button>
      )}
    </section>
  );
}
