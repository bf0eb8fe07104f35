import type { DrawnLayerHost, MenuLayout } from './contract.ts';
import { isInTerminal, isWriting } from './editing.ts';
import { isBrowserKey, matchesKeys } from './key-combinations.ts';
import type { Menus } from './menus.ts';
import { afterPage } from './page-turn.ts';
import type { Stage } from './stage.ts';

interface KeyboardOptions {
  stage: Stage;
  menus: Menus;
  host: DrawnLayerHost;
  /** Undefined until the host has sent it. Shortcuts are inactive until then. */
  layout(): MenuLayout | undefined;
  toggleMenuBar(): void;
}

export function watchKeyboard(options: KeyboardOptions): void {
  const { stage, menus, host, layout, toggleMenuBar } = options;
  /** Alt was pressed, and nothing else since. */
  let altAlone = false;

  function boundItem(event: KeyboardEvent, { menus, hiddenItems }: MenuLayout) {
    // The page answers some keys itself, unless the user is writing. It doesn't hear those of its frames.
    const isUnheard = self !== top && !isWriting();
    return [...menus.flatMap(({ items }) => items), ...hiddenItems].find(
      // Chromium handles the edit commands' shortcuts itself.
      ({ keys, bindsKeys, edit }) =>
        keys &&
        (bindsKeys !== false || isUnheard) &&
        !edit &&
        matchesKeys(event, keys, host.platform),
    );
  }

  function onKeyDown(event: KeyboardEvent) {
    const current = layout();
    if (!current || !event.isTrusted) return;
    altAlone = isAltAlone(event) && !event.repeat && !stage.isModal;

    if (stage.isModal) {
      if (isMenuKey(event) || isBrowserKey(event, host.platform)) event.preventDefault();
      stage.takeKey(event);
    } else if (menus.isOpen) {
      event.stopImmediatePropagation();
      if (event.key === 'Alt') return;
      event.preventDefault();
      menus.onKey(event);
    } else if (!event.isComposing && !isForTerminal(event)) {
      const item = boundItem(event, current);
      if (!item) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) host.chooseMenuItem(item.id);
    }
  }

  function onKeyUp(event: KeyboardEvent) {
    if (stage.isModal || menus.isOpen) event.stopImmediatePropagation();
    if (event.key !== 'Alt' || !altAlone) return;
    altAlone = false;
    event.preventDefault();
    toggleMenuBar();
  }

  const forgetAlt = () => {
    altAlone = false;
  };
  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('keyup', onKeyUp, true);
  window.addEventListener('blur', forgetAlt);
  window.addEventListener('mousedown', forgetAlt, true);

  // The page goes first: a terminal in it may need F10, and the page uses some of the browser's
  // keys.
  afterPage(
    'keydown',
    (event) => layout() !== undefined && (isMenuKey(event) || isBrowserKey(event, host.platform)),
    (event) => {
      event.preventDefault();
      if (isMenuKey(event) && !event.repeat) toggleMenuBar();
    },
  );
}

const hasModifier = (event: KeyboardEvent) =>
  event.ctrlKey || event.metaKey || event.shiftKey || event.altKey;
/** There, Ctrl+Q lets a program's output go on, and must not end the application. */
const isForTerminal = ({ ctrlKey, metaKey, shiftKey, altKey, code }: KeyboardEvent) =>
  ctrlKey && !metaKey && !shiftKey && !altKey && code.startsWith('Key') && isInTerminal();
const isMenuKey = (event: KeyboardEvent) => event.key === 'F10' && !hasModifier(event);
const isAltAlone = (event: KeyboardEvent) =>
  event.key === 'Alt' && !event.ctrlKey && !event.metaKey && !event.shiftKey;
