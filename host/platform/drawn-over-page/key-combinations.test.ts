/*
 * Checks which key presses match a written combination, how combinations are shown on each
 * platform and which presses belong to the browser. `press` takes the typed key and its position
 * separately, so that a row can stand for a foreign keyboard layout.
 */
import { expect, test } from 'vitest';
import { isBrowserKey, type KeyPress, matchesKeys, showKeys } from './key-combinations.ts';

/**
 * `held` is searched for the names of modifiers, so an empty string means that none is held.
 */
function press(held: string, key: string, code: string): KeyPress {
  return {
    key,
    code,
    ctrlKey: held.includes('Ctrl'),
    metaKey: held.includes('Meta'),
    altKey: held.includes('Alt'),
    shiftKey: held.includes('Shift'),
  };
}

// A typed Latin letter wins over its position: "a" on KeyQ is Mod+A and not Mod+Q. "и" isn't
// Latin, so KeyB decides. "&" is compared by position with digits only, which makes Digit1 a 1.
test.each<[string, string, KeyPress, boolean]>([
  ['plain', 'Mod+Shift+T', press('Ctrl Shift', 'T', 'KeyT'), true],
  ['another modifier', 'Mod+T', press('Ctrl Shift', 'T', 'KeyT'), false],
  ['AltGr', 'Mod+E', press('Ctrl Alt', '€', 'KeyE'), false],
  ['Russian letters', 'Mod+B', press('Ctrl', 'и', 'KeyB'), true],
  ['a moved Latin letter', 'Mod+A', press('Ctrl', 'a', 'KeyQ'), true],
  ['the old place of a moved letter', 'Mod+Q', press('Ctrl', 'a', 'KeyQ'), false],
  ['French digits', 'Mod+1', press('Ctrl', '&', 'Digit1'), true],
  ['a sign that needs Shift', 'Mod+/', press('Ctrl Shift', '/', 'Digit7'), true],
  ['another sign in its place', 'Mod+/', press('Ctrl', '-', 'Slash'), false],
  ['a named key', 'F11', press('', 'F11', 'F11'), true],
])('%s: %s', (_case, keys, pressed, matches) => {
  expect(matchesKeys(pressed, keys, 'linux')).toBe(matches);
});

test('⌘ stands for Mod on macOS, where Option changes what a key types', () => {
  expect(matchesKeys(press('Meta Alt', '˙', 'KeyH'), 'Mod+Alt+H', 'darwin')).toBe(true);
  expect(matchesKeys(press('Ctrl', 'h', 'KeyH'), 'Mod+H', 'darwin')).toBe(false);
  expect(matchesKeys(press('Ctrl Meta', 'f', 'KeyF'), 'Ctrl+Mod+F', 'darwin')).toBe(true);
});

// On Linux, Ctrl and Mod are the same key and are shown once. "Mod++" is split without its last
// character, which leaves an empty name to put the plus sign back on.
test.each([
  ['Mod+Shift+T', '⇧⌘T', 'Ctrl+Shift+T'],
  ['Ctrl+Mod+F', '⌃⌘F', 'Ctrl+F'],
  ['Mod++', '⌘+', 'Ctrl++'],
])('%s is shown as %s or %s', (keys, mac, elsewhere) => {
  expect(showKeys(keys, 'darwin')).toBe(mac);
  expect(showKeys(keys, 'linux')).toBe(elsewhere);
});

test('text, find and zoom are no browser keys, unlike those for the browser itself', () => {
  const kept = [
    press('', 'n', 'KeyN'),
    press('Ctrl', 'f', 'KeyF'),
    press('Ctrl', '-', 'Minus'),
    press('Ctrl', 'v', 'KeyV'),
  ];
  // The plain "n" is turned down before any comparison, the others because no listed combination
  // matches them.
  expect(kept.some((pressed) => isBrowserKey(pressed, 'linux'))).toBe(false);
  // Hides the application.
  expect(isBrowserKey(press('Meta', 'h', 'KeyH'), 'darwin')).toBe(false);
  // Opens the browser's tools.
  expect(isBrowserKey(press('Meta Shift', 'c', 'KeyC'), 'darwin')).toBe(true);
});
