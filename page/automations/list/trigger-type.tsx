/*
 * Gives a trigger type its label and its icon, each from a lookup table with a fallback for a type
 * that the table lacks.
 */
import { CalendarClock, MessageSquare, Webhook } from 'lucide-react';
import { translate } from '#page/foundation/texts/translation.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { TriggerType } from '../trigger-records.ts';

/**
 * The satisfies clause makes a missing label a type error as soon as TriggerType gains a member.
 */
const LABELS = {
  schedule: 'triggers.schedule-trigger',
  webhook: 'triggers.webhook-trigger',
  slack_trigger: 'triggers.slack-trigger',
} as const satisfies Record<TriggerType, string>;

/** A type that this version doesn't know is named as the cloud names it. */
export function triggerTypeLabel(type: TriggerType): string {
  // So 'webhook' gives the translated label, while an unlisted 'email' would come back as 'email'.
  return LABELS[type] ? translate(LABELS[type]) : type;
}

const ICONS = { schedule: CalendarClock, webhook: Webhook, slack_trigger: MessageSquare };

interface TriggerTypeIconProps {
  type: TriggerType;
  recipe?: 'main' | 'main-compact';
}

/**
 * An unlisted type gets the general AutomationIcon.
 */
export function TriggerTypeIcon({ type, recipe }: TriggerTypeIconProps) {
  return <IconGlyph icon={ICONS[type] ?? AutomationIcon} recipe={recipe} />;
}
