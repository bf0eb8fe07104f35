/*
 * Draws one automation in the list, with its name, prompt, type, switch and menu. The row keeps no
 * state of its own: selection comes from the parent, and each action is only reported through a
 * callback. The button with the name stretches over the whole row, so the switch, the menu and the
 * warning are positioned to lie above it and keep their own clicks and tooltips. An automation
 * that awaits verification has its switch locked and explained.
 */
import { MoreHorizontal, Pencil, Trash2, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { needsVerification } from '../dialog/trigger-form.ts';
import { TriggerTypeIcon, triggerTypeLabel } from './trigger-type.tsx';

/** In pixels, with the gap below. */
export const TRIGGER_ROW_HEIGHT = 68;

interface TriggerListItemProps {
  trigger: CloudTrigger;
  isSelected: boolean;
  /**
   * Focus events bubble in React, so this is called for each control in the row, not just for the
   * name.
   */
  onFocus: () => void;
  /**
   * Called for a click anywhere in the row that doesn't hit one of its other controls.
   */
  onSelect: () => void;
  onEdit: () => void;
  onDelete: () => void;
  /**
   * The switch's new value isn't part of the signature, so the parent has to work it out from the
   * automation's status.
   */
  onToggle: () => void;
}

export function TriggerListItem({
  trigger,
  isSelected,
  onFocus,
  onSelect,
  onEdit,
  onDelete,
  onToggle,
}: TriggerListItemProps) {
  const { t } = useTranslation();
  const { name, trigger_type: type, status, task_prompt, description } = trigger;
  // Such an automation has the status pending_verification, not active, so the switch needs this
  // second condition to appear on. It is disabled at the same time, and the tooltip around it is
  // enabled only in this case.
  const isUnverified = needsVerification(trigger);
  // Shared by the warning icon and the switch, so both give the same reason.
  const hint = t('triggers.verification-required');
  // The fixed height of 60 pixels and the margin of 8 below have to add up to TRIGGER_ROW_HEIGHT,
  // so change them together. The second line falls back from the prompt to the description and
  // then to a set text, also when one of them is empty. The type's label disappears in a narrow
  // container, but its icon at the start of the row remains.
  return (
    <li
      data-item={trigger.id}
      onFocus={onFocus}
      className={joinClassNames(
        'group relative mb-ds-8 flex h-[60px] items-center gap-ds-12 rounded-card px-ds-12 transition-colors',
        isSelected
          ? 'bg-ds-neutral-strong-default'
          : 'bg-ds-neutral-default-default hover:bg-ds-neutral-default-hover',
      )}
    >
      <span className="flex size-8 shrink-0 items-center justify-center rounded-field bg-ds-neutral-subtle-default text-ds-ink-muted-default">
        <TriggerTypeIcon type={type} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-ds-6">
          <button
            type="button"
            dir="auto"
            aria-pressed={isSelected}
            onClick={onSelect}
            className={joinClassNames(
              // The button covers the whole row, below the row's other controls.
              'min-w-0 cursor-pointer truncate font-semibold text-ds-text-base after:absolute after:inset-0 after:rounded-card',
              FOCUS_RING_CLASS,
            )}
          >
            {name}
          </button>
          {isUnverified && (
            <TooltipSimple content={hint}>
              <TriangleAlert
                aria-label={hint}
                className="relative size-icon-md shrink-0 text-ds-warning-text"
              />
            </TooltipSimple>
          )}
        </div>
        <p dir="auto" className="truncate text-ds-ink-muted-default text-ds-text-meta">
          {task_prompt || description || t('triggers.no-task-prompt')}
        </p>
      </div>
      <span className="flex shrink-0 items-center gap-1 text-ds-ink-muted-default text-ds-text-meta @max-[400px]:hidden">
        <TriggerTypeIcon type={type} recipe="main-compact" />
        {triggerTypeLabel(type)}
      </span>
      <TooltipSimple content={hint} enabled={isUnverified}>
        <span className="relative flex">
          <Switch
            size="sm"
            aria-label={t('common.label-value', {
              label: name,
              value: t('triggers.status.active'),
            })}
            checked={status === 'active' || isUnverified}
            disabled={isUnverified}
            onCheckedChange={onToggle}
          />
        </span>
      </TooltipSimple>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <IconButton label={t('layout.more-actions-for', { name })} className="relative">
            <MoreHorizontal aria-hidden />
          </IconButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={onEdit}>
            <Pencil aria-hidden />
            {t('triggers.edit')}
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={onDelete} className="text-ds-error-text">
            <Trash2 aria-hidden />
            {t('triggers.delete')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  );
}
