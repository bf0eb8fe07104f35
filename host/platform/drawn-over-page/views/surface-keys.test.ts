/*
 * Checks how key presses are converted for another browser, mainly when a press counts as typed
 * text and when it becomes an edit command. Each row changes a plain press of "a" and names only
 * the fields it cares about.
 */
import { expect, test } from 'vitest';
import { convertKey } from './surface-keys.ts';

const press = {
  type: 'keydown',
  key: 'a',
  code: 'KeyA',
  keyCode: 65,
  location: 0,
  repeat: false,
  altKey: false,
  ctrlKey: false,
  metaKey: false,
  shiftKey: false,
  getModifierState: () => false,
};

const mac = 'darwin';
/**
 * AltGr reported as Ctrl+Alt: the modifier state has to win, or "@" would be taken for a shortcut
 * and lose its text.
 */
const altGraph = { ctrlKey: true, altKey: true, getModifierState: () => true };

test.each<{ event: Partial<typeof press>; platform?: NodeJS.Platform; passed: object }>([
  { event: {}, passed: { type: 'keyDown', text: 'a', modifiers: 0 } },
  { event: { key: 'Enter' }, passed: { type: 'keyDown', text: '\r' } },
  { event: { key: 'ArrowLeft' }, passed: { type: 'rawKeyDown', text: undefined } },
  { event: { ctrlKey: true }, passed: { type: 'rawKeyDown', text: undefined, modifiers: 2 } },
  { event: { altKey: true }, passed: { type: 'rawKeyDown', text: undefined, modifiers: 1 } },
  { event: { ...altGraph, key: '@' }, passed: { type: 'keyDown', text: '@' } },
  { event: { type: 'keyup' }, passed: { type: 'keyUp', text: undefined } },
  { event: { altKey: true, key: 'å' }, platform: mac, passed: { type: 'keyDown', text: 'å' } },
  { event: { metaKey: true }, platform: mac, passed: { text: undefined, commands: ['selectAll'] } },
  {
    event: { metaKey: true, shiftKey: true, key: 'Z' },
    platform: mac,
    passed: { commands: ['redo'] },
  },
])('$event on $platform is passed on as $passed', ({ event, platform = 'linux', passed }) => {
  // `toMatchObject` ignores fields a row leaves out, such as the key code, which stays 65 even for
  // Enter.
  expect(convertKey({ ...press, ...event }, platform)).toMatchObject({ key: passed });
});
