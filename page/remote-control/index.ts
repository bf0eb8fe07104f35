export { RemoteControlBridge } from './remote-control-bridge.ts';

/** Loaded when the user signs out. */
export const loadActiveLinks = () => import('./links/active-links.ts');
/** The screens are loaded when they are first shown. */
export const loadDispatchPanel = () => import('./links/dispatch-panel.tsx');
export const loadRemoteControlPage = () => import('./device/remote-control-page.tsx');
