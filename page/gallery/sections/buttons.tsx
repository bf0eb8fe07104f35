/*
 * Shows Button in three blocks: the tones against the variants, the sizes with and without text,
 * and single options such as the radius or `asChild`. The buttons have no click handlers, so this
 * section holds no state.
 */
import { ArrowUp, Plus, Settings2 } from 'lucide-react';
import { Button } from '#page/kit/components/button.tsx';

/**
 * Each tone's row goes through this list twice, first enabled and then disabled: 10 buttons a row,
 * 50 for the five tones. The repeated keys do not clash, since each map yields an array of its
 * own.
 */
const VARIANTS = ['primary', 'secondary', 'outline', 'ghost', 'text'] as const;
const TONES = ['neutral', 'success', 'error', 'information', 'warning'] as const;
/**
 * Used for buttons with text and again for icon-only ones, which need an aria-label because they
 * have no text. The size 'icon' is not listed here; the settings button shows it.
 */
const SIZES = ['xs', 'sm', 'md', 'lg', 'xl'] as const;

export default function Buttons() {
  return (
    <>
      <div className="flex flex-col gap-3">
        {TONES.map((tone) => (
          <div key={tone} className="flex flex-wrap items-center gap-2">
            <span className="w-20 text-ds-ink-muted-default text-ds-text-meta">{tone}</span>
            {VARIANTS.map((variant) => (
              <Button key={variant} size="sm" variant={variant} tone={tone}>
                {variant}
              </Button>
            ))}
            {VARIANTS.map((variant) => (
              <Button key={variant} size="sm" variant={variant} tone={tone} disabled>
                {variant}
              </Button>
            ))}
          </div>
        ))}
      </div>
      <div className="flex flex-wrap items-center gap-3">
        {SIZES.map((size) => (
          <Button key={size} size={size} variant="secondary">
            <Plus /> Size {size}
          </Button>
        ))}
        {SIZES.map((size) => (
          <Button key={size} size={size} buttonContent="icon-only" aria-label={`Send, ${size}`}>
            <ArrowUp />
          </Button>
        ))}
        <Button size="icon" variant="ghost" aria-label="Settings">
          <Settings2 />
        </Button>
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Button buttonRadius="full">Fully round</Button>
        <Button variant="outline" aria-invalid>
          Invalid
        </Button>
        <Button variant="outline" textWeight="normal">
          Normal weight
        </Button>
        <Button variant="secondary" emphasis="strong">
          Strong secondary
        </Button>
        <Button variant="outline" asChild>
          <a href="#link">All releases</a>
        </Button>
      </div>
    </>
  );
}
