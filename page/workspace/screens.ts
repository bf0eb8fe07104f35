/*
 * Wraps the loader of each screen in `shownWhenLoaded`, so other code can use the results like
 * ordinary components.
 */
import { loadAutomations } from '#page/automations/index.ts';
import { loadSessionPreviewPanel } from '#page/files/index.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadDispatchPanel } from '#page/remote-control/index.ts';

// Screens whose code is loaded when they are first shown.
export const Automations = shownWhenLoaded(loadAutomations);
export const DispatchPanel = shownWhenLoaded(loadDispatchPanel);
export const SessionPreview = shownWhenLoaded(loadSessionPreviewPanel);
/**
 * The import has to stay inside the function: a static one would load the panel together with this
 * module.
 */
export const SessionSidePanel = shownWhenLoaded(
  () => import('./side-panel/session-side-panel.tsx'),
);
export const WorkforceExpandedOverlay = shownWhenLoaded(
  () => import('./workforce/workforce-expanded-overlay.tsx'),
);
