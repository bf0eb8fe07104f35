import type { Rectangle } from './records.ts';

/** Each of them may come with another address, title or loading state. */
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
  /** Empty when the page has none. */
  title: string;
  isLoading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
}

/** Where a view is painted, with the look of the element below it. */
export interface PreviewViewPlace extends Rectangle {
  radius: number;
  opacity: number;
}

/** A web page that the user browses, shown over an element of the application's page. */
export interface PreviewView {
  readonly state: PreviewViewState;
  /** Rejects when the address can't be opened. */
  load(url: string): Promise<void>;
  back(): void;
  forward(): void;
  reload(): void;
  /** Returns a function that removes the listener. */
  on(event: PreviewViewEvent, listener: () => void): () => void;
  /** Closes the web page. The element stays. */
  close(): void;
}

export type PreviewViewStep = 'back' | 'forward' | 'reload';

/** The views' calls to the host. An unknown id creates a new view. */
export interface PreviewViewHost {
  load(id: string, url: string): Promise<void>;
  go(id: string, step: PreviewViewStep): void;
  /** Hides the view when `place` is null. */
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
    // The view itself shows what went wrong.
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

/** After this many frames without movement, the element is checked less often. */
const RESTLESS_PICTURES = 30;
const RESTING_MS = 100;

/** Watches an element's position, for which there is no event, while it is on the screen. */
function followElement(
  element: HTMLElement,
  onPlace: (place: PreviewViewPlace | null) => void,
): () => void {
  let last = 'null';
  let unchanged = 0;
  let picture = 0;
  let pause = 0;

  function update(place: PreviewViewPlace | null): void {
    const text = JSON.stringify(place);
    unchanged = text === last ? unchanged + 1 : 0;
    if (text !== last) onPlace(place);
    last = text;
  }
  function look(): void {
    update(placeOf(element));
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
    else update(null);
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
