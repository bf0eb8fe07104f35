import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  isSaving: boolean;
  /** Disables saving. */
  disabled?: boolean;
  onReset(): void;
  onSave(): void;
}

export function FormButtons({ isSaving, disabled = isSaving, onReset, onSave }: Props) {
  const { t } = useTranslation();
  return (
    <div className="flex justify-end gap-ds-8">
      <Button variant="ghost" size="sm" disabled={disabled} onClick={onReset}>
        {t('setting.reset')}
      </Button>
      <Button variant="primary" size="sm" disabled={disabled} onClick={onSave}>
        {t(isSaving ? 'setting.configuring' : 'setting.save')}
      </Button>
    </div>
  );
}
