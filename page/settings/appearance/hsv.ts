/** Hue in degrees, 0 to 360, then saturation and value, 0 to 1. */
export type Hsv = [hue: number, saturation: number, value: number];

/** Accepts six digits with or without "#"; null for anything else. */
export function normalizeHexColor(text: string): string | null {
  const digits = text.trim().replace(/^#/, '');
  return /^[\da-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : null;
}

export function hsvToHex(hue: number, saturation: number, value: number): string {
  const digits = [5, 3, 1].map((n) => {
    // Hue 120 with full saturation and value gives k = 1, 5 and 3 for red, green and blue, so the
    // subtracted factors are 1, 0 and 1 and the result is #00ff00.
    const k = (n + hue / 60) % 6;
    const channel = value - value * saturation * Math.max(0, Math.min(k, 4 - k, 1));
    return Math.round(channel * 255)
      .toString(16)
      .padStart(2, '0');
  });
  return `#${digits.join('')}`;
}

/** Takes a normalized colour. */
export function hexToHsv(color: string): Hsv {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(
    (start) => Number.parseInt(color.slice(start, start + 2), 16) / 255,
  );
  const max = Math.max(red, green, blue);
  const delta = max - Math.min(red, green, blue);
  return [60 * hueSector(), max === 0 ? 0 : delta / max, max];

  function hueSector(): number {
    // Greys, black included, have no hue. Returning 0 here also keeps the divisions below from
    // dividing by zero.
    if (delta === 0) return 0;
    // Adding 6 before the remainder keeps the hue from going negative: red 1, green 0, blue 0.5
    // gives 5.5, which is 330 degrees.
    if (max === red) return ((green - blue) / delta + 6) % 6;
    if (max === green) return (blue - red) / delta + 2;
    return (red - green) / delta + 4;
  }
}
