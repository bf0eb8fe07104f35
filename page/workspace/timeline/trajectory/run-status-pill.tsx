/*
 * Draws a status as a small icon beside its translated text. The icon and colour come from one
 * table and the text from another, and a status without a look of its own gets a muted fallback.
 */
import {
  CircleAlert,
  CircleCheck,
  CircleDashed,
  CirclePause,
  Clock,
  LoaderCircle,
  type LucideIcon,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { type ShownStatus, STATUS_TEXTS } from './trace-texts.ts';

const SUCCESS = 'text-ds-success-text';
const ERROR = 'text-ds-error-text';
const PENDING = 'text-ds-warning-text';
const MUTED = 'text-ds-ink-subtle-default';

/**
 * A status given LoaderCircle here also spins, because the pill decides on the animation by the
 * icon and not by the status.
 */
const LOOKS = new Map<ShownStatus, [LucideIcon, tone: string]>([
  ['completed', [CircleCheck, SUCCESS]],
  ['responded', [CircleCheck, SUCCESS]],
  ['running', [LoaderCircle, 'text-ds-information-text']],
  ['cancelling', [LoaderCircle, MUTED]],
  ['failed', [CircleAlert, ERROR]],
  ['outcome_unknown', [CircleAlert, ERROR]],
  ['pending', [Clock, PENDING]],
  ['requested', [Clock, PENDING]],
  ['timed_out', [Clock, PENDING]],
  ['expired', [CircleDashed, PENDING]],
  ['waiting_for_user', [CirclePause, PENDING]],
  ['interrupted', [CirclePause, PENDING]],
]);

export function RunStatusPill({ status, isPaused }: { status: ShownStatus; isPaused: boolean }) {
  const { t } = useTranslation();
  // For example, 'skipped' has no entry and gets a dashed circle in the muted tone, while its text
  // still comes from STATUS_TEXTS, which covers every status.
  const [icon, tone] = LOOKS.get(status) ?? [CircleDashed, MUTED];
  return (
    <span className={joinClassNames('flex shrink-0 items-center gap-1 text-ds-text-meta', tone)}>
      <IconGlyph
        icon={icon}
        recipe="main-compact"
        className={joinClassNames(icon === LoaderCircle && !isPaused && 'motion-safe:animate-spin')}
      />
      {t(STATUS_TEXTS[status])}
    </span>
  );
}
