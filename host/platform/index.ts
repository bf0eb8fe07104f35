/**
 * The desktop layer: the only folder that knows that the window is a Chromium. Everything else in
 * the host uses what stands here.
 */

export { type AutomationBrowserOptions, createAutomationBrowser } from './automation-browser.ts';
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
export { opensOutside, PAGE_ORIGIN } from './page-address.ts';
export type { PageFile, PageRequests } from './page-requests.ts';
export { createPreviewBrowser, type PreviewBrowserOptions } from './preview-browser.ts';
export {
  openAddress,
  openPath,
  registerUrlScheme,
  relaunch,
  showInFolder,
  systemLocale,
} from './shell-actions.ts';
export { takeInstanceLock } from './single-instance.ts';
export type { WindowSurfaces } from './views/window-surfaces.ts';
export type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
  BrowserCookie,
} from './views.ts';
export { type AppWindow, openWindow, type WindowBounds, type WindowOptions } from './window.ts';
