import type { Rectangle } from './records.ts';

/** After each of them the view's page is another one, or is called something else. */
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

/** Where a view is painted: over its element, and looking like it. */
export interface PreviewViewPlace extends Rectangle {
  radius: number;
  opacity: number;
}

/** A web page of the user's own browsing, shown over an element of ours. */
export interface PreviewView {
  readonly state: PreviewViewState;
  /** Fails when the address can't be opened. */
  load(url: string): Promise<void>;
  back(): void;
  forward(): void;
  reload(): void;
  /** Answers how to stop listening. */
  on(event: PreviewViewEvent, listener: () => void): () => void;
  /** Ends the page; the element stays. */
  close(): void;
}

export type PreviewViewStep = 'back' | 'forward' | 'reload';

/** What the views need of the host; an id that is new to it names a new view. */
export interface PreviewViewHost {
  load(id: string, url: string): Promise<void>;
  go(id: string, step: PreviewViewStep): void;
  /** Null: nobody can see the element. */
  place(id: string, place: PreviewViewPlace | null): void;
  close(id: string): void;
}

/** The page's end of its views. */
export function createPreviewViews(host: PreviewViewHost) {
  const receivers = new Map<string, (event: PreviewViewEvent, state: PreviewViewState) => void>();

  function open(element: HTMLElement, url: string): PreviewView {
    const id = crypto.randomUUID();
    const events = new EventTarget();
    let state = { url, title: '', isLoading: true, canGoBack: false, canGoForward: false };
    receivers.set(id, (event, next) => {
      state = next;
      events.dispatchEvent(new Event(event));
    });
    // The view shows by itself what went wrong.
    host.load(id, url).catch(() => {});
    const stopFollowing = followElement(element, (place) => host.place(id, place));
    return {
      get state() {
        return state;
      },
      load: (url) => host.load(id, url),
      back: () => host.go(id, 'back'),
      forward: () => host.go(id, 'forward'),
      reload: () => host.go(id, 'reload'),
      on(event, listener) {
        const stopping = new AbortController();
        events.addEventListener(event, () => listener(), { signal: stopping.signal });
        return () => stopping.abort();
      },
      close() {
        if (!receivers.delete(id)) return;
        stopFollowing();
        host.close(id);
      },
    };
  }

  return {
    open,
    changed: (id: string, event: PreviewViewEvent, state: PreviewViewState) =>
      receivers.get(id)?.(event, state),
  };
}

/** An element that has stood still for so many pictures is looked at less often. */
const RESTLESS_PICTURES = 30;
const RESTING_MS = 100;

/** Nothing tells that an element has moved, so it is looked at while it is on the screen. */
function followElement(
  element: HTMLElement,
  onPlace: (place: PreviewViewPlace | null) => void,
): () => void {
  let last = 'null';
  let unchanged = 0;
  let picture = 0;
  let pause = 0;

  function tell(place: PreviewViewPlace | null): void {
    const text = JSON.stringify(place);
    unchanged = text === last ? unchanged + 1 : 0;
    if (text !== last) onPlace(place);
    last = text;
  }
  function look(): void {
    tell(placeOf(element));
    if (unchanged < RESTLESS_PICTURES) picture = requestAnimationFrame(look);
    else pause = window.setTimeout(look, RESTING_MS);
  }
  function rest(): void {
    cancelAnimationFrame(picture);
    clearTimeout(pause);
  }

  const observer = new IntersectionObserver((entries) => {
    rest();
    unchanged = 0;
    if (entries.at(-1)?.isIntersecting) look();
    else tell(null);
  });
  observer.observe(element);
  return () => {
    observer.disconnect();
    rest();
  };
}

function placeOf(element: HTMLElement): PreviewViewPlace | null {
  const { visibility, borderTopLeftRadius } = getComputedStyle(element);
  const { x, y, width, height } = element.getBoundingClientRect();
  if (visibility !== 'visible' || width === 0 || height === 0) return null;
  let opacity = 1;
  for (let part: Element | null = element; part; part = part.parentElement) {
    opacity *= Number(getComputedStyle(part).opacity);
  }
  return { x, y, width, height, radius: Number.parseFloat(borderTopLeftRadius), opacity };
}
