/*
 * Shows a Space's approval mode on a button and offers the four modes in a menu above it. The mode
 * and the function that changes it come from `useApprovalMode`; this component holds only whether
 * the confirmation is open. A choice goes through `select`, which saves it at once, except for
 * full access: that opens a dialog first, and only its confirmation saves.
 */
import { ChevronDown, Eye, Hand, ShieldCheck, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PermissionProfile } from '#api/backend.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceRow } from '#page/kit/components/choice-row.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { useApprovalMode } from './use-approval-mode.ts';

type ApprovalMode = PermissionProfile['profile_name'];

/**
 * The order is that of the menu, and the second entry also stands in for an unknown mode, so
 * moving entries changes that fallback. The `satisfies` clause rejects a value that the backend
 * type doesn't have, while `as const` keeps the text keys literal. Each key needs a counterpart
 * ending in `-description`.
 */
const OPTIONS = [
  { value: 'read_only', text: 'chat.approval-mode-read-only', icon: Eye },
  { value: 'request_approval', text: 'chat.approval-mode-ask-first', icon: Hand },
  { value: 'auto_reviewer', text: 'chat.approval-mode-approve-for-me', icon: ShieldCheck },
  { value: 'full_access', text: 'chat.approval-mode-full-access', icon: TriangleAlert },
] as const satisfies { value: ApprovalMode; text: string; icon: unknown }[];

interface Props {
  /**
   * While it is undefined, the button is disabled, as there is nothing to change.
   */
  spaceId: string | undefined;
  disabled: boolean;
  /**
   * Hides the text on the button; its title and accessible name still tell the mode.
   */
  compact: boolean;
}

/** How freely agents may act in a Space. */
export function ApprovalModeMenu({ spaceId, disabled, compact }: Props) {
  const { t } = useTranslation();
  const { mode, isBusy, choose } = useApprovalMode(spaceId);
  const [isConfirming, setIsConfirming] = useState(false);
  // Until the mode is known, show the cautious one without marking it as selected.
  const shown = OPTIONS.find(({ value }) => value === mode) ?? OPTIONS[1];
  const label = t(shown.text);

  function select(chosen: ApprovalMode) {
    // Choosing the current mode again sends nothing. While the mode is unknown, no option equals
    // it, so even the one shown on the button can be chosen and saved.
    if (chosen === mode) return;
    // Nothing is saved yet. The dialog calls `choose` itself, because coming back through here
    // would only ask again.
    if (chosen === 'full_access') setIsConfirming(true);
    else void choose(chosen);
  }

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="xs"
            title={label}
            aria-label={t('chat.approval-mode-current', { value: label })}
            disabled={disabled || isBusy || !spaceId}
          >
            <shown.icon aria-hidden />
            {!compact && label}
            <ChevronDown aria-hidden className="size-icon-xs opacity-60" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start" collisionPadding={12} className="w-[280px]">
          {OPTIONS.map(({ value, text, icon: Icon }) => (
            <ChoiceRow
              key={value}
              isSelected={value === mode}
              onSelect={() => select(value)}
              className="items-start"
            >
              <Icon aria-hidden className="mt-0.5" />
              <span className="min-w-0">
                {t(text)}
                <span className="block text-ds-ink-muted-default text-ds-text-meta">
                  {t(`${text}-description`)}
                </span>
              </span>
            </ChoiceRow>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <AlertDialog
        isOpen={isConfirming}
        title={t('chat.approval-mode-full-access')}
        message={t('chat.approval-mode-full-access-confirmation')}
        confirmText={t('layout.continue')}
        onConfirm={() => void choose('full_access')}
        onClose={() => setIsConfirming(false)}
      />
    </>
  );
}
