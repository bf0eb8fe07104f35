import { type PointerEvent, useState } from 'react';
import { Input } from '#page/kit/components/input.tsx';
import { hexToHsv, hsvToHex, normalizeHexColor } from './hsv.ts';

const THUMB_CLASS =
  'pointer-events-none absolute -translate-x-1/2 -translate-y-1/2 rounded-full border-2 border-white border-solid shadow-[0_0_0_1px_rgb(0_0_0/40%)]';
const HUES = 'linear-gradient(to right, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00)';

interface HsvColorPickerProps {
  /** The colour to begin with. */
  value: string;
  onChange: (color: string) => void;
  'aria-label': string;
}

export function HsvColorPicker({ value, onChange, 'aria-label': label }: HsvColorPickerProps) {
  // Greys have no hue, so the colour alone can't say which one the user had selected.
  const [hsv, setHsv] = useState(() => hexToHsv(value));
  /** Null while the field shows the colour. */
  const [typed, setTyped] = useState<string | null>(null);
  const [hue, saturation, brightness] = hsv;
  const color = hsvToHex(...hsv);

  function change(next: typeof hsv): void {
    setHsv(next);
    setTyped(null);
    onChange(hsvToHex(...next));
  }

  function type(text: string): void {
    const normalized = normalizeHexColor(text);
    if (normalized) change(hexToHsv(normalized));
    // Also a valid one: written in another way, it would take the caret to its end.
    setTyped(text);
  }

  return (
    // The colour areas only work with a pointer; the field does the same by keyboard.
    <div className="flex flex-col gap-ds-12">
      <div
        aria-hidden
        className="relative h-40 w-full cursor-crosshair touch-none rounded-field"
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, transparent), ${hsvToHex(hue, 1, 1)}`,
        }}
        {...dragHandlers((x, y) => change([hue, x, 1 - y]))}
      >
        <div
          className={`${THUMB_CLASS} size-4`}
          style={{
            left: `${saturation * 100}%`,
            top: `${(1 - brightness) * 100}%`,
            background: color,
          }}
        />
      </div>
      <div
        aria-hidden
        className="relative h-4 w-full cursor-pointer touch-none rounded-full"
        style={{ background: HUES }}
        {...dragHandlers((x) => change([x * 360, saturation, brightness]))}
      >
        <div
          className={`${THUMB_CLASS} top-1/2 size-5`}
          style={{ left: `${(hue / 360) * 100}%`, background: hsvToHex(hue, 1, 1) }}
        />
      </div>
      <div className="flex items-center gap-ds-8">
        <span
          aria-hidden
          className="size-control-md shrink-0 rounded-field border border-ds-hairline-default-default border-solid"
          style={{ background: color }}
        />
        <Input
          size="sm"
          dir="ltr"
          spellCheck={false}
          aria-label={label}
          placeholder="#000000"
          className="font-mono"
          value={typed ?? color}
          onChange={(event) => type(event.target.value)}
        />
      </div>
    </div>
  );
}

/** Reports the position of a pressed pointer as fractions of the element's width and height. */
function dragHandlers(onMove: (x: number, y: number) => void) {
  function move(event: PointerEvent<HTMLElement>): void {
    if ((event.buttons & 1) === 0) return;
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    onMove(share(event.clientX - left, width), share(event.clientY - top, height));
  }
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.currentTarget.setPointerCapture(event.pointerId);
      move(event);
    },
    onPointerMove: move,
  };
}

function share(distance: number, length: number): number {
  return Math.min(1, Math.max(0, distance / length));
}
