/*
 * Renders a command menu with a search field, and provides the hook that opens it. The hook
 * returns its state in the shape of the component's props, so the result can be passed on as it
 * is. The shortcut only opens the menu; closing comes from the dialog through onOpenChange.
 */
import { Calculator, Calendar, type LucideIcon, Smile } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  CommandMenuDialog,
  CommandMenuEmpty,
  CommandMenuGroup,
  CommandMenuInput,
  CommandMenuItem,
  CommandMenuList,
  CommandMenuSeparator,
} from '#page/kit/components/command-menu.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';

/**
 * The labels are translation keys and also serve as React keys, so they have to be unique.
 */
const ENTRIES = [
  { icon: Calendar, label: 'dashboard.calendar' },
  { icon: Smile, label: 'dashboard.search-emoji' },
  { icon: Calculator, label: 'dashboard.calculator' },
] as const satisfies { icon: LucideIcon; label: string }[];

interface Props {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function CommandPalette({ open, onOpenChange }: Props) {
  const { t } = useTranslation();
  return (
    <CommandMenuDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t('dashboard.search')}
      overlayClassName="backdrop-blur-none"
    >
      <CommandMenuInput placeholder={t('dashboard.command-search-placeholder')} />
      <CommandMenuList>
        <CommandMenuEmpty>{t('dashboard.no-results')}</CommandMenuEmpty>
        <CommandMenuGroup heading={t('dashboard.today')}>
          {ENTRIES.map(({ icon, label }) => (
            <CommandMenuItem key={label}>
              <IconGlyph icon={icon} />
              {t(label)}
            </CommandMenuItem>
          ))}
        </CommandMenuGroup>
        <CommandMenuSeparator />
      </CommandMenuList>
    </CommandMenuDialog>
  );
}

/** Opens with Ctrl+K or ⌘K anywhere on the page. */
export function useCommandPalette(): Props {
  const [open, onOpenChange] = useState(false);
  useEffect(() => {
    function handleKey(event: KeyboardEvent): void {
      const { key, code, ctrlKey, metaKey, shiftKey, altKey } = event;
      // Ctrl and ⌘ are accepted alike on every platform. Together with Shift or Alt, the key is
      // left to others.
      if (!(ctrlKey || metaKey) || shiftKey || altKey) return;
      // On Cyrillic or Greek keyboards, the key's position determines the letter.
      if (/^[a-z]$/i.test(key) ? key.toLowerCase() !== 'k' : code !== 'KeyK') return;
      // Only reached for the shortcut, so other keys keep what the browser does with them. A Latin
      // letter counts as typed, wherever its key is, so a Dvorak keyboard opens the menu with its
      // own K. A Russian one reports л for that key, which isn't in a–z, so the position KeyK
      // decides.
      event.preventDefault();
      onOpenChange(true);
    }
    // Added once per mount; the listener can't become outdated, because it uses no state but the
    // setter, which stays the same.
    window.addEventListener('keydown', handleKey);
    return () => window.removeEventListener('keydown', handleKey);
  }, []);
  return { open, onOpenChange };
}
