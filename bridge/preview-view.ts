import type { Rectangle } from './records.ts';

/** After each of them the view's page can be another one, or look different in a tab. */
export const PREVIEW_VIEW_EVENTS = [
  'navigated',
  'navigated-in-page',
  'loading-started',
  'loading-stopped',
  'title-changed',
  'document-ready',
] as const;
export type PreviewViewEvent = (typeof PREVIEW_VIEW_EVENTS)[number];

export interface PreviewViewState {
  url: string;
  /** Empty when the page gives itself none. */
  title: string;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}

/** Where the view is painted: over its element, and looking like it. */
export interface PreviewViewPlace extends Rectangle {
  radius: number;
  opacity: number;
}

/** A web page in a browser of its own, shown over an element of ours. */
export interface PreviewView extends PreviewViewState {
  /** Fails when the address can't be opened. */
  load(url: string): Promise<void>;
  back(): void;
  forward(): void;
  reload(): void;
  /** Answers how to stop listening. */
  on(event: PreviewViewEvent, listener: () => void): () => void;
  close(): void;
}

/** What the page asks of the host for its views. */
export interface PreviewViewCalls {
  load(id: string, url: string): Promise<void>;
  go(id: string, step: 'back' | 'forward' | 'reload'): void;
  place(id: string, place: PreviewViewPlace | null): void;
  close(id: string): void;
}

/** A place that has not changed for so many looks is looked at less often. */
const RESTLESS_LOOKS = 30;
const RESTING_MS = 100;

export class PreviewViews {
  private readonly views = new Map<string, OpenView>();

  constructor(private readonly host: PreviewViewCalls) {}

  open(element: HTMLElement, url: string): PreviewView {
    const view = new OpenView(this.host, url);
    const stopFollowing = followElement(element, (place) => this.host.place(view.id, place));
    this.views.set(view.id, view);
    // The browser shows by itself what went wrong.
    view.load(url).catch(() => {});
    view.close = () => {
      stopFollowing();
      this.views.delete(view.id);
      this.host.close(view.id);
    };
    return view;
  }

  changed(id: string, event: PreviewViewEvent, state: PreviewViewState): void {
    this.views.get(id)?.changed(event, state);
  }
}
