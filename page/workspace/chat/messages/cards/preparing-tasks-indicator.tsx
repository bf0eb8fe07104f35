import { useTranslation } from 'react-i18next';
import { ShinyText } from './shiny-text.tsx';

export function PreparingTasksIndicator() {
  const { t } = useTranslation();
  return (
    <div role="status" className="text-ds-text-base">
      <ShinyText text={t('chat.preparing-to-execute-tasks')} speed={2.5} />
    </div>
  );
}
