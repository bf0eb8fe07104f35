import { ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';

interface Props {
  isExpanded: boolean;
  onToggle(): void;
  /** The id of what it unfolds. */
  controls: string;
  className?: string;
}

export function ExpandButton({ isExpanded, onToggle, controls, className }: Props) {
  const { t } = useTranslation();
  return (
    <Button
      type="button"
      variant="ghost"
      size="xs"
      buttonContent="icon-only"
      className={className}
      aria-label={t(isExpanded ? 'chat.agent-outcome-collapse' : 'chat.agent-outcome-expand')}
      aria-expanded={isExpanded}
      aria-controls={controls}
      onClick={onToggle}
    >
      <ChevronDown
        className={joinClassNames(
          'transition-transform duration-150 motion-reduce:transition-none',
          isExpanded && 'rotate-180',
        )}
      />
    </Button>
  );
}
