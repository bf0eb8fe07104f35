/** As in PDFs: x becomes a * x + c * y + e, and y becomes b * x + d * y + f. */
export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];

/** A picture on a page, without compression. */
export interface Drawn {
  width: number;
  height: number;
  data: Uint8Array;
  /** Leads from a square of the size 1, whose origin is below, to the page, whose origin is above. */
  place: Matrix;
  /** Whether it only draws where it is dark. */
  isMask: boolean;
}

/** Enough to read small print. */
const LONGEST_SIDE = 1568;

/** Puts the parts of a scanned page together. Returns null if they cover less than this area of it. */
export async function joinPictures(drawn: Drawn[], leastArea: number): Promise<Buffer | null> {
  const boxes = drawn.map(({ place: [a, b, c, d, e, f] }) => ({
    left: e + Math.min(0, a, c, a + c),
    right: e + Math.max(0, a, c, a + c),
    top: f + Math.min(0, b, d, b + d),
    bottom: f + Math.max(0, b, d, b + d),
  }));
  const left = Math.min(...boxes.map((box) => box.left));
  const top = Math.min(...boxes.map((box) => box.top));
  const width = Math.max(...boxes.map((box) => box.right)) - left;
  const height = Math.max(...boxes.map((box) => box.bottom)) - top;
  if (boxes.length === 0 || width * height < leastArea) return null;

  const { default: sharp } = await import('sharp');
  const scale = LONGEST_SIDE / Math.max(width, height);
  const size = { width: Math.ceil(width * scale), height: Math.ceil(height * scale) };
  const parts = [];
  for (const [index, one] of drawn.entries()) {
    const box = boxes[index];
    if (!box) continue;
    const [x, y] = [Math.floor((box.left - left) * scale), Math.floor((box.top - top) * scale)];
    const [a, b, c, d] = one.place;
    const isOnSide = Math.abs(b) > Math.abs(a);
    const raw = { width: one.width, height: one.height, channels: channelsOf(one) };
    const input = await sharp(withBytes(one), { raw })
      .flip(isOnSide ? c < 0 : d > 0)
      .flop(isOnSide ? b < 0 : a < 0)
      .rotate(isOnSide ? 90 : 0)
      .resize({
        width: Math.min(Math.max(1, Math.ceil((box.right - left) * scale) - x), size.width - x),
        height: Math.min(Math.max(1, Math.ceil((box.bottom - top) * scale) - y), size.height - y),
        fit: 'fill',
      })
      .png()
      .toBuffer();
    parts.push({ input, left: x, top: y, blend: one.isMask ? 'multiply' : 'over' } as const);
  }
  return sharp({ create: { ...size, channels: 3, background: 'white' } })
    .composite(parts)
    .jpeg()
    .toBuffer();
}

function channelsOf({ width, height, data }: Drawn): 1 | 3 | 4 {
  const channels = Math.floor(data.length / (width * height));
  return channels === 3 || channels === 4 ? channels : 1;
}

/** Returns a byte for each pixel of a picture that has only a bit for it. */
function withBytes({ width, height, data }: Drawn): Uint8Array {
  if (data.length >= width * height) return data;
  const lineLength = Math.ceil(width / 8);
  const bytes = new Uint8Array(width * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const byte = data[y * lineLength + (x >> 3)] ?? 0;
      bytes[y * width + x] = byte & (0x80 >> (x & 7)) ? 255 : 0;
    }
  }
  return bytes;
}
