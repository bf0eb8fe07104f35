/*
 * Opens an xterm terminal inside an element and keeps its columns and rows fitted to that element
 * as it is resized. Callers pick the options for a shell or for read-only output, and learn of
 * each new size through onFill. They get back the terminal, a function that fits it at once, and
 * one that closes it. The closing function has to be called when the element goes away, since it
 * ends the observer and disposes of the terminal.
 */
import { FitAddon } from '@xterm/addon-fit';
import { WebLinksAddon } from '@xterm/addon-web-links';
import { type ITerminalOptions, Terminal } from '@xterm/xterm';
import { translate } from '#page/foundation/texts/translation.ts';
import '@xterm/xterm/css/xterm.css';
import { copyText } from '#page/kit/copying.ts';

const TERMINAL_BACKGROUND = '#18181b';
const TERMINAL_FOREGROUND = '#d4d4d8';

const TERMINAL_THEME = {
  background: TERMINAL_BACKGROUND,
  foreground: TERMINAL_FOREGROUND,
  selectionBackground: '#3f3f46',
  cursor: TERMINAL_FOREGROUND,
  cursorAccent: TERMINAL_BACKGROUND,
};

const SHARED: ITerminalOptions = {
  fontFamily:
    'ui-monospace, SFMono-Regular, "SF Mono", Menlo, Consolas, "Liberation Mono", monospace',
  fontSize: 12,
  lineHeight: 1.2,
  scrollback: 5000,
};

export const SHELL_OPTIONS: ITerminalOptions = {
  ...SHARED,
  theme: TERMINAL_THEME,
  cursorBlink: true,
};

/**
 * The cursor has the colour of the background, so it doesn't stand out in output that nobody types
 * into.
 */
export const READONLY_OPTIONS: ITerminalOptions = {
  ...SHARED,
  theme: { ...TERMINAL_THEME, cursor: TERMINAL_BACKGROUND },
  disableStdin: true,
  // Agents' output has bare line feeds.
  convertEol: true,
};

interface EmulatorOptions {
  options: ITerminalOptions;
  /** Without a shell, the Tab key goes on to the next element. */
  isShell?: boolean;
  onOpenLink: (url: string) => void;
  onFill?: (terminal: Terminal) => void;
}

/** Draws a terminal that always fills the area. */
export function openEmulator(
  area: HTMLElement,
  { options, isShell = false, onOpenLink, onFill }: EmulatorOptions,
) {
  // For screen readers.
  Terminal.strings.promptLabel = translate('layout.terminal-input');
  const terminal = new Terminal({
    ...options,
    // As narrow as the page's other scrollbars.
    overviewRuler: { width: 6 },
    theme: { ...options.theme, overviewRulerBorder: '#00000000' },
  });
  const size = new FitAddon();
  terminal.loadAddon(size);
  // A handler given here replaces the addon's own, which would open a browser window, so the
  // caller decides where links go.
  terminal.loadAddon(
    new WebLinksAddon((event, url) => {
      event.preventDefault();
      onOpenLink(url);
    }),
  );
  terminal.open(area);
  // When this returns false, xterm leaves the key alone. A copied selection therefore sends no
  // interrupt to the shell, and Tab keeps its usual effect in the page unless there is a shell.
  terminal.attachCustomKeyEventHandler(
    (event) => !copySelection(terminal, event) && (isShell || event.key !== 'Tab'),
  );

  function fill(): void {
    // A hidden area has no size to fit to. The terminal then keeps its last columns and rows, and
    // onFill isn't called.
    if (!area.clientWidth || !area.clientHeight) return;
    size.fit();
    onFill?.(terminal);
  }
  let frame = 0;
  const watcher = new ResizeObserver(() => {
    // Several size changes before the next frame end in a single fit.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(fill);
  });
  watcher.observe(area);
  return {
    terminal,
    fill,
    close() {
      // A frame that is still waiting would otherwise fit a terminal that is already disposed of.
      cancelAnimationFrame(frame);
      watcher.disconnect();
      terminal.dispose();
    },
  };
}

/** Without a selection the same keys interrupt what the shell is doing. */
function copySelection(terminal: Terminal, event: KeyboardEvent): boolean {
  const { type, key, ctrlKey, metaKey } = event;
  // xterm asks its key handler about keyup and keypress too, so without the check of the type one
  // press could copy more than once. Lower case lets C count with Shift or Caps Lock.
  if (type !== 'keydown' || !(ctrlKey || metaKey) || key.toLowerCase() !== 'c') return false;
  if (!terminal.hasSelection()) return false;
  event.preventDefault();
  void copyText(terminal.getSelection());
  return true;
}
