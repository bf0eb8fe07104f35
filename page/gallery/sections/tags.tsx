/*
 * Shows tags in the combinations of variant, emphasis and tone, followed by one row of sizes with
 * an icon.
 */
import { Check } from 'lucide-react';
import { Tag } from '#page/kit/components/tag.tsx';

const VARIANTS = ['primary', 'secondary', 'outline', 'ghost'] as const;
const TONES = ['neutral', 'success', 'error', 'information', 'warning'] as const;
const EMPHASES = ['subtle', 'muted', 'default', 'strong'] as const;
const SIZES = ['xxs', 'xs', 'sm', 'md', 'lg'] as const;

/**
 * The grid has five columns to match the five tones, so a row holds one emphasis. Four emphases
 * give 20 tags per variant and 80 in total. Adding a tone means changing the column count too.
 */
export default function Tags() {
  return (
    <div className="flex flex-col gap-3">
      {VARIANTS.map((variant) => (
        <div key={variant} className="grid w-fit grid-cols-5 justify-items-start gap-2">
          {EMPHASES.flatMap((emphasis) =>
            TONES.map((tone) => (
              <Tag
                key={`${tone} ${emphasis}`}
                variant={variant}
                tone={tone}
                emphasis={emphasis}
                text={tone}
              />
            )),
          )}
        </div>
      ))}
      <div className="flex items-center gap-2">
        {SIZES.map((size) => (
          <Tag key={size} size={size} icon={<Check aria-hidden />} text={size} />
        ))}
      </div>
    </div>
  );
}
