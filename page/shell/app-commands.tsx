import { type ReactNode, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { APP_COMMAND_IDS, type AppCommandId } from '#bridge/app-commands.ts';
import { toNativeMenuLocale } from '#bridge/menu-texts/index.ts';
import { menuEntry } from '#bridge/menus-and-shortcuts.ts';
import { AppCommandContext } from '#page/foundation/app-command.ts';
import { useHost } from '#page/foundation/host.tsx';
import { FIELDS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { detectPlatform } from '#page/kit/platform.ts';
import type { Frame, FrameDialog } from './app-command-effects.ts';

type Effects = typeof import('./app-command-effects.ts');
let effects: Effects | undefined;

/** They need stores and dialogs that the first screen doesn't. */
async function loadEffects(): Promise<Effects> {
  effects = await import('./app-command-effects.ts');
  return effects;
}

/** Runs the commands of the menu, the keyboard and the screens. */
export function AppCommandProvider({ children }: { children: ReactNode }) {
  const { desktopApi } = useHost();
  const [dialog, setDialog] = useState<{ Content: FrameDialog; isOpen: boolean }>();
  const frame: Frame = {
    ...useLocation(),
    navigate: useNavigate(),
    openDialog: (Content) => setDialog({ Content, isOpen: true }),
  };
  const currentFrame = useRef(frame);
  useLayoutEffect(() => {
    currentFrame.current = frame;
  });
  // Must stay the same function: the host takes a page without a listener for a closed one.
  const dispatch = useCallback(async (command: AppCommandId) => {
    // Whoever types or pastes right after "New" means the new session, so don't wait without need.
    const { runAppCommand } = effects ?? (await loadEffects());
    runAppCommand(command, currentFrame.current);
  }, []);
  // A command reports it itself if that fails.
  useEffect(() => void loadEffects().catch(() => {}), []);

  useEffect(() => desktopApi?.onAppCommand(dispatch), [desktopApi, dispatch]);
  usePageKeys(dispatch);
  useMenuLanguage();

  return (
    <AppCommandContext value={dispatch}>
      {children}
      {dialog && (
        <dialog.Content
          open={dialog.isOpen}
          onOpenChange={(isOpen) => setDialog({ ...dialog, isOpen })}
        />
      )}
    </AppCommandContext>
  );
}

const PAGE_KEYS = ['new-project', 'toggle-workspace-sidebar', 'close-window'] as const;

/**
 * Off macOS the menu only shows `PAGE_KEYS`, as they depend on what has the focus. In an ordinary
 * browser there is no menu, and the page answers all of its keys.
 */
function usePageKeys(dispatch: (command: AppCommandId) => void): void {
  const { desktopApi } = useHost();
  useEffect(() => {
    function handleKey(event: KeyboardEvent): void {
      const { ctrlKey, metaKey, shiftKey, altKey, target } = event;
      const platform = detectPlatform();
      const [modifier, other] = platform === 'darwin' ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
      if (!modifier || other || altKey || event.defaultPrevented) return;
      const isTyping = target instanceof Element && target.closest(FIELDS) !== null;
      const pressed = `Mod+${shiftKey ? 'Shift+' : ''}${keyOf(event)}`;
      const command = (desktopApi ? PAGE_KEYS : APP_COMMAND_IDS).find((id) => {
        const { keys, bindsKeys } = menuEntry(id, platform);
        return keys === pressed && (bindsKeys ? !desktopApi : !isTyping);
      });
      if (!command) return;
      event.preventDefault();
      if (event.repeat) return;
      if (command === 'close-window') desktopApi?.closeWindow();
      else dispatch(command);
    }
    window.addEventListener('keydown', handleKey);
    return () => window.removeEventListener('keydown', handleKey);
  }, [desktopApi, dispatch]);
}

/** On Cyrillic and Greek keyboards, the key's position decides which letter is meant. */
function keyOf({ key, code }: KeyboardEvent): string {
  const isForeignLetter = code.startsWith('Key') && !/^[a-z]$/i.test(key);
  return isForeignLetter ? code.replace('Key', '') : key.toUpperCase();
}

function useMenuLanguage(): void {
  const { desktopApi } = useHost();
  const { i18n } = useTranslation();
  const locale = toNativeMenuLocale(i18n.resolvedLanguage ?? i18n.language);
  useEffect(() => {
    if (locale) desktopApi?.setNativeMenuLocale(locale);
  }, [desktopApi, locale]);
}
