import type { DesktopApi, DesktopIpc } from '#bridge/contract.ts';

declare global {
  interface Window {
    desktopApi: DesktopApi;
    desktopIpc: DesktopIpc;
  }
}
