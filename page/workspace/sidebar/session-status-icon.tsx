/*
 * Turns the lead of a session into an icon and into a label for screen readers. Both functions
 * look up the lead's kind in one table, so the two can't drift apart, and the table's type demands
 * an entry for each kind. The icon doesn't render the label, so a caller has to do that itself.
 */
import type { ParseKeys } from 'i18next';
import {
  CircleAlert,
  CircleCheck,
  CircleDashed,
  LoaderCircle,
  type LucideIcon,
  Split,
  TriangleAlert,
} from 'lucide-react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { NavLead, NavLeadKind } from '#page/run-engine/projects/index.ts';

interface StatusStyle {
  icon: LucideIcon;
  // Set as a stroke, because the row overrides the text colour of its icons.
  className: string;
  /** For screen readers. */
  label?: ParseKeys;
}

const WARNING = { icon: TriangleAlert, className: 'stroke-ds-icon-warning-default-default' };

const STATUS_STYLES: Record<NavLeadKind, StatusStyle> = {
  error: {
    icon: CircleAlert,
    className: 'stroke-ds-icon-error-default-default',
    label: 'layout.failed',
  },
  warning: WARNING,
  hitl: { ...WARNING, label: 'chat.input-required' },
  blocked: { ...WARNING, label: 'chat.timeline-blocked' },
  splitting: { icon: Split, className: 'stroke-ds-icon-status-splitting-default-default' },
  running: {
    icon: LoaderCircle,
    className: 'stroke-ds-icon-information-default-default',
    label: 'layout.running',
  },
  finished: {
    icon: CircleCheck,
    className: 'stroke-ds-icon-status-completed-default-default',
    label: 'chat.timeline-completed',
  },
  idle: { icon: CircleDashed, className: '' },
};

export function SessionStatusIcon({ lead }: { lead: NavLead }) {
  // Whether the icon spins is up to the lead and not to its kind, so the table has no say in it.
  const { icon, className } = STATUS_STYLES[lead.kind];
  return (
    <IconGlyph
      icon={icon}
      className={joinClassNames(className, lead.spin && 'animate-spin motion-reduce:animate-none')}
    />
  );
}

/**
 * Gives a key that is still to be translated, or undefined for the kinds warning, splitting and
 * idle.
 */
export function sessionStatusLabel({ kind }: NavLead): ParseKeys | undefined {
  return STATUS_STYLES[kind].label;
}
