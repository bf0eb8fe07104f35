/**
 * Key combinations as written in menus: "Mod+Shift+T", where "Mod" is ⌘ on macOS and Ctrl
 * elsewhere.
 */

export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'
>;

interface Combination {
  ctrl: boolean;
  meta: boolean;
  alt: boolean;
  shift: boolean;
  key: string;
}

function parse(keys: string, platform: NodeJS.Platform): Combination {
  // The last character may itself be a plus sign.
  const names = keys.slice(0, -1).split('+');
  const key = `${names.pop()}${keys.at(-1)}`;
  const mac = platform === 'darwin';
  return {
    ctrl: names.includes('Ctrl') || (!mac && names.includes('Mod')),
    meta: mac && names.includes('Mod'),
    alt: names.includes('Alt'),
    shift: names.includes('Shift'),
    key,
  };
}

export function matchesKeys(press: KeyPress, keys: string, platform: NodeJS.Platform): boolean {
  const wanted = parse(keys, platform);
  if (press.ctrlKey !== wanted.ctrl || press.metaKey !== wanted.meta) return false;
  if (press.altKey !== wanted.alt) return false;

  const typed = press.key.toLowerCase();
  const sign = wanted.key.toLowerCase();
  // Keyboard layouts differ in where a sign is, and in whether typing it takes Shift.
  if (typed === sign && /^[^a-z\d]$/.test(sign)) return press.shiftKey || !wanted.shift;
  if (press.shiftKey !== wanted.shift) return false;
  if (typed === sign) return true;

  // For Cyrillic, Greek or Arabic letters, and for what Option types on macOS, the key's position
  // decides. So it does for digits, which need Shift on French keyboards.
  const latin = /^[!-~]$/.test(typed);
  if (latin) return press.code === `Digit${sign}`;
  return (
    press.code === (PLACES[sign] ?? `Key${sign.toUpperCase()}`) || press.code === `Digit${sign}`
  );
}

const PLACES: Record<string, string> = { ',': 'Comma', '.': 'Period', '/': 'Slash' };

const MAC_SIGNS: Record<string, string> = {
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
  Backspace: '⌫',
  Delete: '⌦',
  Enter: '↩',
};

/** "⇧⌘T" on macOS, "Ctrl+Shift+T" elsewhere. */
export function showKeys(keys: string, platform: NodeJS.Platform): string {
  const { ctrl, alt, shift, meta, key } = parse(keys, platform);
  if (platform === 'darwin') {
    const signs = [ctrl && '⌃', alt && '⌥', shift && '⇧', meta && '⌘', MAC_SIGNS[key] ?? key];
    return signs.filter(Boolean).join('');
  }
  return [ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', key.replace('Arrow', '')]
    .filter(Boolean)
    .join('+');
}

/**
 * Chromium's own shortcuts that make no sense in an application: windows and tabs, reloading, its
 * pages and tools. Find, zoom and print stay.
 */
const BROWSER_KEYS = [
  ...['Mod+N', 'Mod+Shift+N', 'Mod+T', 'Mod+Shift+T', 'Mod+W', 'Mod+Shift+W'],
  ...['Mod+R', 'Mod+Shift+R', 'Mod+O', 'Mod+S', 'Mod+D', 'Mod+Shift+D', 'Mod+Shift+Delete'],
];
const BROWSER_KEYS_MAC = [
  ...['Mod+Alt+L', 'Mod+Shift+J', 'Mod+Y', 'Mod+Alt+U', 'Mod+Alt+B'],
  ...['Mod+Alt+I', 'Mod+Alt+J', 'Mod+Alt+C', 'Mod+Shift+C'],
];
const BROWSER_KEYS_ELSEWHERE = [
  ...['F1', 'F5', 'Ctrl+F5', 'Shift+F5', 'F12', 'Ctrl+F4', 'Ctrl+J', 'Ctrl+H', 'Ctrl+U'],
  ...['Ctrl+Shift+I', 'Ctrl+Shift+J', 'Ctrl+Shift+C', 'Ctrl+Shift+O', 'Shift+Escape'],
];

export function isBrowserKey(press: KeyPress, platform: NodeJS.Platform): boolean {
  // Keeps plain typing fast.
  if (press.key.length === 1 && !press.ctrlKey && !press.metaKey) return false;
  const own = platform === 'darwin' ? BROWSER_KEYS_MAC : BROWSER_KEYS_ELSEWHERE;
  return [...BROWSER_KEYS, ...own].some((keys) => matchesKeys(press, keys, platform));
}
