// The agents are laid out side by side. All lengths are in pixels.
export const COLUMN_WIDTH = 342;
const GAP = 20;
const MARGIN = 8;

/** Returns the position of each agent, and the width of the whole strip. */
export function layOutStrip(widths: number[]): { places: number[]; width: number } {
  let end = MARGIN;
  const places = widths.map((width) => {
    const place = end;
    end += width + GAP;
    return place;
  });
  return { places, width: widths.length > 0 ? end - GAP + MARGIN : 0 };
}

/** Keeps the strip from being moved beyond its ends. */
export function clampToStrip(x: number, stripWidth: number, visibleWidth: number): number {
  const leftmost = visibleWidth ? Math.min(0, visibleWidth - stripWidth) : 0;
  return Math.min(0, Math.max(leftmost, x));
}
