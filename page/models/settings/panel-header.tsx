/*
 * Draws a panel's title row with a mark for whether it is set up, and either a badge for the
 * default or a button that makes it the default. It keeps no record of the choice: the parent
 * passes isDefault and changes it after onChoose. The refs serve only to rescue keyboard focus
 * when that change removes the button.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { StatusDot } from '../status-dot.tsx';

interface Props {
  name: string;
  isDefault: boolean;
  isConfigured: boolean;
  /** Makes it the default. Without it there is no such button. */
  onChoose?(): void;
  disabled?: boolean;
}

/** The panel's title, and whether new sessions use what it sets up. */
export function PanelHeader({ name, isDefault, isConfigured, onChoose, disabled = false }: Props) {
  const { t } = useTranslation();
  const heading = useRef<HTMLHeadingElement>(null);
  // Holds isDefault as of the last effect run. It starts equal to the prop, so a panel that opens
  // as the default takes no focus; only a change from false to true does.
  const wasDefault = useRef(isDefault);
  useEffect(() => {
    // The focus was lost together with the button.
    const isLost = document.activeElement === document.body;
    if (isDefault && !wasDefault.current && isLost) heading.current?.focus({ preventScroll: true });
    wasDefault.current = isDefault;
  }, [isDefault]);
  return (
    <div className="flex min-h-7 items-center gap-ds-8">
      <h3
        ref={heading}
        tabIndex={-1}
        className="min-w-0 truncate font-bold text-ds-ink-default-default text-ds-text-base outline-none"
      >
        {name}
      </h3>
      {isDefault ? (
        <Badge variant="secondary" tone="success">
          {t('setting.default')}
        </Badge>
      ) : (
        onChoose && (
          <Button
            variant="secondary"
            size="xs"
            disabled={disabled || !isConfigured}
            onClick={onChoose}
          >
            {t(isConfigured ? 'setting.set-as-default' : 'setting.not-configured')}
          </Button>
        )
      )}
      <StatusDot isOn={isConfigured} />
    </div>
  );
}
