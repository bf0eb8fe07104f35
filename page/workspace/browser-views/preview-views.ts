import type { PreviewView } from '#bridge/preview-view.ts';

/** The web pages of the session previews, by the `webviewId` of their tabs. */
export const previewViews = new Map<string, PreviewView>();
