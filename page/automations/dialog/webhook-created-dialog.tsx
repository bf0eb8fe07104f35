/*
 * Tells the user that a webhook automation has been created, and shows its name, method and
 * address. The dialog has no open state of its own: it is open as long as the parent passes an
 * automation. Both the confirm button and the dialog's own ways of closing call onClose, and the
 * parent then has to pass null. The content is a separate component that exists only while there
 * is an automation, so it needn't deal with null.
 */
import { Webhook } from 'lucide-react';
import { motion } from 'motion/react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { InfoHint } from '#page/kit/components/info-hint.tsx';
import { KIT_EASE_OUT, useReducedMotionPreference } from '#page/kit/motion.ts';
import { WebhookAddress } from './webhook-address.tsx';

interface WebhookCreatedDialogProps {
  /** Null: closed. */
  trigger: CloudTrigger | null;
  /**
   * Must lead to a null trigger, or the dialog stays open.
   */
  onClose: () => void;
}

/** Shows the address that starts the new automation. */
export function WebhookCreatedDialog({ trigger, onClose }: WebhookCreatedDialogProps) {
  const { t } = useTranslation();
  // A change to open is ignored, since only the parent can open the dialog; a change to closed is
  // passed on.
  return (
    <Dialog open={trigger !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent overlayVariant="dimmed" aria-describedby={undefined}>
        <DialogHeader title={t('triggers.webhook-created-title')} />
        {trigger && <Created trigger={trigger} />}
        <DialogFooter
          showConfirmButton
          confirmButtonText={t('triggers.got-it')}
          onConfirm={onClose}
        />
      </DialogContent>
    </Dialog>
  );
}

function Created({ trigger }: { trigger: CloudTrigger }) {
  const { t } = useTranslation();
  const isCalm = useReducedMotionPreference();
  // Builds the motion properties of one block. With appear({ y: 4 }, 0.2, 0.05) it starts
  // transparent and 4 pixels low, waits 0.05 seconds and settles within 0.2. For users who prefer
  // reduced motion, the offset and the delay are dropped and a fade of 0.16 seconds remains. The
  // end state names both scale and y, so it fits whichever of them a block starts from.
  const appear = (from: object, seconds: number, delay = 0) => ({
    initial: { opacity: 0, ...(!isCalm && from) },
    animate: { opacity: 1, scale: 1, y: 0 },
    transition: isCalm ? { duration: 0.16 } : { duration: seconds, delay, ease: KIT_EASE_OUT },
  });
  const { name, description, webhook_method, webhook_url } = trigger;
  return (
    <DialogContentSection className="flex flex-col items-center gap-ds-16">
      <motion.div
        {...appear({ scale: 0.95 }, 0.24)}
        className="flex size-12 items-center justify-center rounded-full bg-ds-bg-success-subtle-default text-ds-success-text"
      >
        <Webhook aria-hidden className="size-6" />
      </motion.div>
      <motion.div
        {...appear({ y: 4 }, 0.2, 0.05)}
        className="flex max-w-full flex-col items-center gap-ds-6 text-center"
      >
        <bdi className="break-words font-bold">{name}</bdi>
        {description && (
          <p className="line-clamp-2 text-ds-ink-muted-default text-ds-text-base">{description}</p>
        )}
        <Badge variant="secondary" size="xs">
          {webhook_method}
        </Badge>
      </motion.div>
      <div className="flex w-full flex-col gap-ds-6">
        <span className="flex items-center gap-1 font-bold text-ds-text-meta">
          {t('triggers.your-webhook-url')}
          <InfoHint text={t('triggers.webhook-instructions')} />
        </span>
        <WebhookAddress path={webhook_url ?? ''} />
      </div>
    </DialogContentSection>
  );
}
