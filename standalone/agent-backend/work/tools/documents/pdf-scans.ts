import type { getDocumentProxy } from 'unpdf';

export type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;

export type Page = Awaited<ReturnType<Pdf['getPage']>>;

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

/** Pictures that cover less of a page are illustrations. */
export const LEAST_PART = 0.5;
/** In characters. Longer texts are what the page says. */
const LONGEST_MARK = 100;

/** Many programs for scans write their own name on each page. */
export async function isPicture(page: Page, text: string): Promise<boolean> {
  if (text.length > LONGEST_MARK) return false;
  const steps = await readSteps(page);
  if (!text) return steps.length > 0;
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const { width, height } = page.getViewport({ scale: 1 });
  // A picture that isn't decoded has a place, but nothing is drawn there.
  return steps.some(({ operation, place: [a, b, c, d] }, index) => {
    const isSkipped = operation === OPS.transform && steps[index + 1]?.operation === OPS.restore;
    return isSkipped && Math.abs(a * d - b * c) >= width * height * LEAST_PART;
  });
}

export async function findPictures(page: Page): Promise<Drawn[]> {
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const found: Drawn[] = [];
  for (const { operation, given, place } of await readSteps(page)) {
    const isMask = operation === OPS.paintImageMaskXObject;
    if (!isMask && operation !== OPS.paintImageXObject && operation !== OPS.paintInlineImageXObject)
      continue;
    const [named] = given;
    const name = isMask ? named.data : named;
    const picture = typeof name === 'string' ? await pictureOf(page, name) : named;
    if (picture?.data) found.push({ ...picture, place, isMask });
  }
  return found;
}

interface Step {
  operation: number;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has others
  given: any[];
  /** Where a picture would be drawn now. */
  place: Matrix;
}

/** Returns what is done to draw a page. */
async function readSteps(page: Page): Promise<Step[]> {
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const { fnArray, argsArray } = await page.getOperatorList();
  const earlier: Matrix[] = [];
  let place = page.getViewport({ scale: 1 }).transform as Matrix;
  return fnArray.map((operation, index) => {
    const given = argsArray[index] ?? [];
    if (operation === OPS.save || operation === OPS.paintFormXObjectBegin) earlier.push(place);
    if (operation === OPS.restore || operation === OPS.paintFormXObjectEnd) {
      place = earlier.pop() ?? place;
    }
    if (operation === OPS.transform) place = multiply(place, given);
    if (operation === OPS.paintFormXObjectBegin && given[0]) place = multiply(place, given[0]);
    return { operation, given, place };
  });
}

function pictureOf(page: Page, name: string): Promise<Omit<Drawn, 'place' | 'isMask'> | null> {
  const objects = name.startsWith('g_') ? page.commonObjs : page.objs;
  return new Promise((resolve) => objects.get(name, resolve));
}

/** Returns the matrix that does what `inner` does, and then what `outer` does. */
export function multiply(outer: ArrayLike<number>, inner: ArrayLike<number>): Matrix {
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = Array.from(outer);
  const [g = 1, h = 0, i = 0, j = 1, k = 0, l = 0] = Array.from(inner);
  return [
    a * g + c * h,
    b * g + d * h,
    a * i + c * j,
    b * i + d * j,
    a * k + c * l + e,
    b * k + d * l + f,
  ];
}
