import type { DesktopApi, DesktopIpc } from '#bridge/contract.ts';

declare global {
  interface Window {
    desktopApi: DesktopApi;
    desktopIpc: DesktopIpc;
  }
  // Found on the page's global object, with or without its name before them.
  var desktopApi: DesktopApi;
  var desktopIpc: DesktopIpc;
}
