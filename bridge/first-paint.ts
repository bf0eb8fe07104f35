/** The storage key under which the page saves how its empty window must look. */
export const FIRST_PAINT_KEY = 'quelix-first-paint';

/** The page's background before anything is drawn on it. */
export interface FirstPaint {
  mode: 'light' | 'dark' | 'system';
  /** Colours such as "#faf7f6". */
  light: string;
  dark: string;
}

/** For a page that hasn't saved anything yet. */
const DEFAULT: FirstPaint = { mode: 'light', light: '#faf7f6', dark: '#1f1f1f' };

/** Reads what was kept as text, which may be missing or damaged. */
export function parseFirstPaint(text: string | null): FirstPaint {
  try {
    const { mode, light, dark } = JSON.parse(text ?? '');
    const isValid =
      ['light', 'dark', 'system'].includes(mode) &&
      [light, dark].every((colour) => /^#[\da-f]{6}$/i.test(colour));
    if (isValid) return { mode, light, dark };
  } catch {
    // Nothing was saved.
  }
  return DEFAULT;
}

/** The declarations that make an element look like the empty window. */
export function firstPaintStyle({ mode, light, dark }: FirstPaint): string {
  const scheme = mode === 'system' ? 'light dark' : mode;
  return `color-scheme: ${scheme}; background: light-dark(${light}, ${dark})`;
}

/** Calls `onChange` with the text that the page keeps, now and whenever it changes. */
export function watchFirstPaint(onChange: (text: string) => void): void {
  let last = '';
  function check(): void {
    const text = localStorage.getItem(FIRST_PAINT_KEY) ?? '';
    if (text !== last) onChange(text);
    last = text;
  }
  check();
  // A page gets no event for what it stores itself, but it also marks its root element.
  new MutationObserver(check).observe(document.documentElement, { attributes: true });
}
