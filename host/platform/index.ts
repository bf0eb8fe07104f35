/**
 * The desktop layer: the only folder that knows that the window is a Chromium. Everything else in
 * the host uses what stands here.
 */
export type {
  EditCommand,
  Menu,
  MenuItem,
  MenuLayout,
  Question,
  SaveDialog,
} from './drawn/contract.ts';
export { DesktopError } from './desktop-error.ts';
export { findBrowser } from './find-browser.ts';
export { type SecretCipher, openSecretCipher } from './keyring.ts';
export {
  openAddress,
  openPath,
  registerUrlScheme,
  relaunch,
  showInFolder,
  systemLocale,
} from './shell-actions.ts';
export { takeInstanceLock } from './single-instance.ts';
export { type AppWindow, openWindow, type WindowBounds, type WindowOptions } from './window.ts';
