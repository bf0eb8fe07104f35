import { ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';

interface Props {
  isExpanded: boolean;
  onToggle(): void;
  /** The id of the element that it expands. */
  controls: string;
  className?: string;
}

export function ExpandButton({ isExpanded, onToggle, controls, className }: Props) {
  const { t } = useTranslation();
  return (
    <IconButton
      className={className}
      label={t(isExpanded ? 'chat.agent-outcome-collapse' : 'chat.agent-outcome-expand')}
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
    </IconButton>
  );
}
