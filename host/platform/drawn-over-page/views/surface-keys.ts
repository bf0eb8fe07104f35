import type { EditCommand } from '../editing.ts';
import type { SurfaceInput } from './surface-contract.ts';

type KeyPress = Pick<
  KeyboardEvent,
  | 'type'
  | 'key'
  | 'code'
  | 'keyCode'
  | 'location'
  | 'repeat'
  | 'altKey'
  | 'ctrlKey'
  | 'metaKey'
  | 'shiftKey'
  | 'getModifierState'
>;

const NUMBER_PAD = 3;

/** Converts a key press for another browser, which has no keyboard of its own. */
export function convertKey(event: KeyPress, platform: NodeJS.Platform): SurfaceInput {
  const isDown = event.type === 'keydown';
  const text = isDown ? typedText(event, platform) : undefined;
  const command = isDown ? editCommand(event, platform) : undefined;
  return {
    key: {
      type: isDown ? (text ? 'keyDown' : 'rawKeyDown') : 'keyUp',
      modifiers: modifiers(event),
      key: event.key,
      code: event.code,
      windowsVirtualKeyCode: event.keyCode,
      location: event.location,
      isKeypad: event.location === NUMBER_PAD,
      autoRepeat: event.repeat,
      text,
      // Elsewhere Chromium maps keys to edit commands itself; on macOS the system does.
      ...(command && platform === 'darwin' && { commands: [command] }),
    },
  };
}

export function modifiers(event: Omit<KeyPress, 'type' | 'key'> | MouseEvent): number {
  const { altKey, ctrlKey, metaKey, shiftKey } = event;
  return (altKey ? 1 : 0) | (ctrlKey ? 2 : 0) | (metaKey ? 4 : 0) | (shiftKey ? 8 : 0);
}

function typedText(event: KeyPress, platform: NodeJS.Platform): string | undefined {
  if (event.key === 'Enter') return '\r';
  if (event.key.length !== 1) return undefined;
  const { ctrlKey, altKey, metaKey } = event;
  // AltGr may be reported as Ctrl+Alt. On macOS, Option types letters.
  if (event.getModifierState('AltGraph')) return event.key;
  return ctrlKey || metaKey || (altKey && platform !== 'darwin') ? undefined : event.key;
}

/** Nothing zooms a page in a browser without a window, but the whole window can be. */
export function isZoomKey({ ctrlKey, metaKey, altKey, key }: KeyPress): boolean {
  return (ctrlKey || metaKey) && !altKey && ['+', '=', '-', '0'].includes(key);
}

const COMMANDS: Record<string, EditCommand> = {
  a: 'selectAll',
  c: 'copy',
  v: 'paste',
  x: 'cut',
  z: 'undo',
  'shift z': 'redo',
  'shift v': 'pasteAndMatchStyle',
};

export function editCommand(event: KeyPress, platform: NodeJS.Platform): EditCommand | undefined {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const [wanted, other] = platform === 'darwin' ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
  if (!wanted || other || altKey) return undefined;
  return COMMANDS[`${shiftKey ? 'shift ' : ''}${event.key.toLowerCase()}`];
}
