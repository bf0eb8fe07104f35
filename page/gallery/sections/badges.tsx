/*
 * Shows Badge in each pairing of variant and tone, then in each size. The grid has five columns
 * because there are five tones, so each variant fills one row; another tone would need another
 * column.
 */
import { Badge } from '#page/kit/components/badge.tsx';

const VARIANTS = ['primary', 'secondary', 'outline', 'ghost'] as const;
const TONES = ['neutral', 'success', 'error', 'information', 'warning'] as const;
const SIZES = ['xs', 'default', 'sm'] as const;

export default function Badges() {
  return (
    <div className="grid w-fit grid-cols-5 items-center justify-items-start gap-3">
      {VARIANTS.flatMap((variant) =>
        TONES.map((tone) => (
          <Badge key={`${variant} ${tone}`} variant={variant} tone={tone}>
            {tone}
          </Badge>
        )),
      )}
      {SIZES.map((size) => (
        <Badge key={size} size={size} variant="outline">
          {size}
        </Badge>
      ))}
    </div>
  );
}
