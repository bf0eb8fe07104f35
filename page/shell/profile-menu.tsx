/*
 * Renders the account button of the signed-in user and the menu it opens. The entries hand their
 * work on: settings are requested through a shared store, shortcuts and bug reports go out as app
 * commands, and logging out is left to `useLogOut`. The invitation is the one dialog whose open
 * state is held here. The language submenu reads its current choice from the same account store as
 * the email address.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useAppCommand } from '#page/foundation/app-command.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { chooseLanguage } from '#page/kit/choose-language.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { Keycap } from '#page/kit/components/keycap.tsx';
import { NO_DRAG_CLASS } from '#page/kit/components/shell-layout.ts';
import { getShortcutsDialogKeyLabel } from '#page/kit/components/shortcut-keys.ts';
import { detectPlatform } from '#page/kit/platform.ts';
import { LANGUAGE_MENU_OPTIONS, type LanguageChoice } from '#page/locales/languages.ts';
import { useLogOut } from '#page/sign-in/index.ts';
import { InvitationDialog } from './invitation-dialog.tsx';

export function ProfileMenu() {
  const { t } = useTranslation();
  // `question` is whatever logging out has to ask first. It must be rendered below, or `leave`
  // would have no place to ask.
  const { leave, question } = useLogOut();
  const dispatch = useAppCommand();
  // Without an email address the label is empty and the button shows no letter. The letter is
  // taken by spreading the text, which splits it by code points, so a first character outside the
  // basic plane isn't cut in half.
  const email = useAuthStore((session) => session.email) ?? '';
  // Held here and not in the menu, because choosing the entry closes the menu while the dialog has
  // to stay.
  const [isInviting, setIsInviting] = useState(false);

  // The question and the invitation are siblings of the menu, not children of its content, which
  // goes away on closing and would take them with it.
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger
          aria-label={t('setting.account')}
          className={joinClassNames(
            NO_DRAG_CLASS,
            'flex size-control-sm shrink-0 cursor-pointer items-center justify-center rounded-full bg-ds-neutral-subtle-default font-semibold text-ds-ink-default-default text-ds-text-meta uppercase outline-none ring-1 ring-ds-hairline-default-default transition-shadow hover:ring-2 focus-visible:ring-3 focus-visible:ring-ds-ring-focus/50 data-[state=open]:ring-2',
          )}
        >
          <span aria-hidden>{[...email][0]}</span>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-60">
          <DropdownMenuLabel
            dir="auto"
            className="truncate font-medium text-ds-ink-muted-default text-ds-text-meta"
          >
            {email}
          </DropdownMenuLabel>
          <DropdownMenuSeparator />
          <LanguageMenu />
          <DropdownMenuItem onSelect={() => openSettingsSection('settings')}>
            {t('setting.settings')}
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => dispatch('keyboard-shortcuts')}>
            {t('layout.shortcuts.title')}
            <Keycap className="ms-auto">{getShortcutsDialogKeyLabel(detectPlatform())}</Keycap>
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => dispatch('report-bug')}>
            {t('layout.support')}
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => setIsInviting(true)}>
            {t('layout.refer-friends')}
          </DropdownMenuItem>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => void leave()}>{t('setting.log-out')}</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {question}
      <InvitationDialog open={isInviting} onOpenChange={setIsInviting} />
    </>
  );
}

/**
 * A radio group whose value is the stored language, so the mark follows the store and not the
 * click. An option without a label of its own is the system default: it gets a translated text and
 * no `lang`. The others are marked with their key as `lang`, so that a screen reader can pronounce
 * each name in its own language.
 */
function LanguageMenu() {
  const { t } = useTranslation();
  const language = useAuthStore((session) => session.language);
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger className="min-h-control-lg">
        {t('setting.language')}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="max-h-(--radix-dropdown-menu-content-available-height) overflow-y-auto">
        <DropdownMenuRadioGroup
          value={language}
          onValueChange={(choice) => chooseLanguage(choice as LanguageChoice)}
        >
          {LANGUAGE_MENU_OPTIONS.map(({ key, label }) => (
            <DropdownMenuRadioItem key={key} value={key} lang={label ? key : undefined}>
              {label || t('setting.system-default')}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}
