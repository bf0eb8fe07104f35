/**
 * The desktop layer: the only folder that knows that the window is a Chromium. Everything else in
 * the host uses what stands here.
 */

export { DesktopError } from './desktop-error.ts';
export type {
  EditCommand,
  Menu,
  MenuItem,
  MenuLayout,
  Question,
  SaveDialog,
} from './drawn/contract.ts';
export { findBrowser } from './find-browser.ts';
export { openSecretCipher, type SecretCipher } from './keyring.ts';
export type { PageFile } from './page-frames.ts';
export type { PageRequests } from './page-requests.ts';
export {
  openAddress,
  openPath,
  registerUrlScheme,
  relaunch,
  showInFolder,
  systemLocale,
} from './shell-actions.ts';
export { takeInstanceLock } from './single-instance.ts';
export type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
  PreviewView,
  PreviewViewState,
} from './views.ts';
export { type AppWindow, openWindow, type WindowBounds, type WindowOptions } from './window.ts';
