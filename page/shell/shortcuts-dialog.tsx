/*
 * Shows the keyboard shortcuts of the current platform in a dialog. The caller owns the open
 * state, and `getShortcutGroups` decides what is listed; this code adds translations and markup.
 */
import { useTranslation } from 'react-i18next';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { Keycap } from '#page/kit/components/keycap.tsx';
import { detectPlatform } from '#page/kit/platform.ts';
import { getShortcutGroups } from './shortcuts.ts';

interface Props {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function ShortcutsDialog(props: Props) {
  const { t } = useTranslation();
  return (
    <Dialog {...props}>
      <DialogContent overlayVariant="dimmed">
        <DialogHeader
          title={t('layout.shortcuts.title')}
          subtitle={t('layout.shortcuts.subtitle')}
        />
        <DialogContentSection
          // So that the arrow keys scroll it.
          tabIndex={0}
          className="flex flex-col gap-6 outline-none"
        >
          <ShortcutGroups />
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Each heading labels its section through an id built from the group's id, so group ids must be
 * unique on the page.
 */
function ShortcutGroups() {
  const { t } = useTranslation();
  return getShortcutGroups(detectPlatform()).map(({ id, labelKey, shortcuts }) => (
    <section key={id} aria-labelledby={`shortcuts-${id}`}>
      <h3
        id={`shortcuts-${id}`}
        className="mb-1 font-semibold text-ds-ink-muted-default text-ds-text-meta"
      >
        {t(labelKey)}
      </h3>
      <ul className="divide-y divide-ds-hairline-subtle-default">
        {shortcuts.map((shortcut) => {
          const label = t(shortcut.labelKey);
          // A screen reader hears one sentence per row, with keys such as `Ctrl` and `K` joined as
          // `Ctrl+K`. The visible label and keycaps are therefore hidden from it, or it would read
          // them twice. The keycaps stay left to right even in a right-to-left language, which
          // keeps the modifier before the letter.
          const keys = shortcut.keys.join('+');
          return (
            <li
              key={shortcut.id}
              aria-label={t('layout.keyboard-shortcut-label', { label, keys })}
              className="flex min-h-control-lg items-center justify-between gap-4 py-1"
            >
              <span aria-hidden>{label}</span>
              <span dir="ltr" aria-hidden className="flex gap-1">
                {shortcut.keys.map((key) => (
                  <Keycap key={key}>{key}</Keycap>
                ))}
              </span>
            </li>
          );
        })}
      </ul>
    </section>
  ));
}
