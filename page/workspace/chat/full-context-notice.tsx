import { useTranslation } from 'react-i18next';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { useActiveTask } from './use-active-task.ts';

/** Says why the user can't write in the session any more. */
export function FullContextNotice() {
  const { t } = useTranslation();
  const lengths = useActiveTask((task) => task?.contextLengths);
  if (!lengths) return null;
  const text = t('chat.context-limit-exceeded', {
    currentLength: formatNumber(lengths.current),
    maxLength: formatNumber(lengths.max),
  });
  return (
    <div
      role="alert"
      className="mb-2 rounded-card border border-ds-border-warning-default-default bg-ds-bg-warning-subtle-default p-3 text-ds-text-meta text-ds-warning-text first-line:font-semibold first-line:text-ds-text-base"
    >
      {text.split('\n\n').map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
    </div>
  );
}
