import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  isSaving: boolean;
  /** There is nothing to save yet. */
  disabled?: boolean;
  onReset(): void;
  onSave(): void;
}

export function FormButtons({ isSaving, disabled = false, onReset, onSave }: Props) {
  const { t } = useTranslation();
  return (
    <div className="flex justify-end gap-ds-8">
      <Button variant="ghost" size="sm" disabled={disabled || isSaving} onClick={onReset}>
        {t('setting.reset')}
      </Button>
      <Button variant="primary" size="sm" disabled={disabled} isBusy={isSaving} onClick={onSave}>
        {t(isSaving ? 'setting.configuring' : 'setting.save')}
      </Button>
    </div>
  );
}
