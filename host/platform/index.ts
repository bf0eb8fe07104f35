/**
 * The desktop layer: the only folder that knows the window is a Chromium. The rest of the host uses
 * nothing but these exports.
 */

export { createAutomationBrowser } from './automation-browser.ts';
export { DesktopError } from './desktop-error.ts';
export type {
  MenuItem,
  MenuLayout,
  Question,
} from './drawn-over-page/contract.ts';
export type { EditCommand } from './drawn-over-page/editing.ts';
export { showFailure } from './failure-window.ts';
export { findBrowser } from './find-browser.ts';
export { lacksCppRuntime, openSecretCipher, type SecretCipher } from './keyring.ts';
export { opensOutside, PAGE_ORIGIN } from './page-address.ts';
export type { PageFile, PageRequests } from './page-requests.ts';
export { createPreviewBrowser, type PreviewBrowserOptions } from './preview-browser.ts';
export {
  openAddress,
  openPath,
  registerUrlScheme,
  relaunch,
  showInFolder,
} from './shell-actions.ts';
export { takeInstanceLock } from './single-instance.ts';
export { systemLocale } from './system-locale.ts';
export type {
  AutomationBrowser,
  AutomationView,
  AutomationViewEvents,
  BrowserCookie,
} from './views.ts';
export { type AppWindow, openWindow, type WindowOptions } from './window.ts';
export type { WindowBounds } from './window-place.ts';
