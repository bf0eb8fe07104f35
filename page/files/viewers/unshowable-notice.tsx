import { TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { PaneNotice } from './pane-notice.tsx';

/** For a file that turned out to be impossible to show when its viewer tried. */
export function UnshowableNotice() {
  const { t } = useTranslation();
  return (
    <PaneNotice icon={TriangleAlert} title={t('folder.preview-not-loaded')}>
      {t('folder.preview-type-unsupported')}
    </PaneNotice>
  );
}
