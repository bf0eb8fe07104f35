import type { PreviewView } from '#bridge/preview-view.ts';

/** The web pages of the session previews, keyed by their tab's `webviewId`. */
export const previewViews = new Map<string, PreviewView>();
