/*
 * Shows one image enlarged in a dialog that is open as long as `source` isn't null. It keeps no
 * open state of its own: closing only calls `onClose`, after which the owner has to set `source`
 * to null.
 */
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent, DialogTitle } from '../components/dialog.tsx';

export function ImageLightbox({ source, onClose }: { source: string | null; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <Dialog open={source !== null} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent
        size="lg"
        overlayVariant="dark"
        aria-describedby={undefined}
        className="w-fit max-w-[95vw]! items-center justify-center"
        style={{ maxHeight: '95vh' }}
      >
        <DialogTitle className="sr-only">{t('layout.preview')}</DialogTitle>
        {source && (
          <img
            src={source}
            alt={t('layout.preview')}
            className="max-h-[90vh] max-w-full object-contain"
          />
        )}
      </DialogContent>
    </Dialog>
  );
}
