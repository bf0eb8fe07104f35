/*
 * Publishes one configuration draft from a dialog. The outer component refuses to close while work
 * is running and holds back the news of a publication until the dialog closes. The inner one
 * creates the publish object, loads its review, draws from its store and reports upwards through
 * callbacks. The confirm button publishes, or finishes the local record if the cloud already has
 * the version, and disappears once there is a handle.
 */
import { LoaderCircle } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { User } from '#api/user.ts';
import type { BundleReview } from '#api/workspace-bundles.ts';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { FailureNotice } from './failure-notice.tsx';
import { createBundlePublish } from './publish.ts';
import { PublishReview } from './publish-review.tsx';
import { isReadyToPublish } from './publish-state.ts';
import { PublishedHandle } from './published-handle.tsx';

interface BundlePublishDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  spaceId: string;
  user: User;
  draft: WorkspaceConfigurationDraft;
  /** Adds the requirements that the review found missing to the profile. */
  onApplyRequirements: (requirements: BundleReview['requirements']) => void;
  /** Once the dialog is closed: the backend has moved the draft on. */
  onPublished: () => void;
}

/** Shows what would be published, and publishes it once the author agrees. */
export default function BundlePublishDialog(props: BundlePublishDialogProps) {
  const { open, onOpenChange, draft, onPublished } = props;
  const [isBusy, setIsBusy] = useState(false);
  // A ref is enough, because nothing drawn depends on it: it is read when the dialog closes.
  const isPublished = useRef(false);

  // The dialog's own closing, the cancel button and the applied requirements all end up here, so
  // the busy check covers them together. The parent hears of the closing before it hears of the
  // publication.
  function change(isOpen: boolean): void {
    if (isBusy) return;
    onOpenChange(isOpen);
    if (!isOpen && isPublished.current) onPublished();
    isPublished.current = false;
  }
  // The handlers after the spread replace the parent's, so their order matters: closing from
  // inside passes through change, and onPublished merely sets the ref. A new draft version changes
  // the key and remounts Publishing, which drops the state made for the old version.
  return (
    <Dialog open={open} onOpenChange={change}>
      <DialogContent size="lg" overlayVariant="dimmed" showCloseButton={!isBusy}>
        {/* Each version has a review of its own. */}
        <Publishing
          key={draft.version}
          {...props}
          onOpenChange={change}
          onBusyChange={setIsBusy}
          onPublished={() => {
            isPublished.current = true;
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

interface PublishingProps extends BundlePublishDialogProps {
  onBusyChange: (isBusy: boolean) => void;
}

function Publishing(props: PublishingProps) {
  const { spaceId, user, draft } = props;
  const { onOpenChange, onApplyRequirements, onPublished, onBusyChange } = props;
  const { t } = useTranslation();
  // The initializer runs once per mount. Later changes of spaceId, user or draft don't reach this
  // object; it takes a remount to replace it.
  const [publish] = useState(() => createBundlePublish({ spaceId, user, draft }));
  const state = useStore(publish.store);
  const { review, isBusy, publishedHandle, alreadyPublished } = state;
  // With void the effect returns undefined; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void publish.loadReview(), [publish]);
  useEffect(() => onBusyChange(isBusy), [isBusy, onBusyChange]);
  // Without a dependency list this runs after each render. That is harmless as long as the
  // callback only sets a ref, as the one passed above does.
  useEffect(() => {
    if (publishedHandle) onPublished();
  });

  // The spinner is limited to the first load: during a reload the earlier review stays on screen,
  // while isReadyToPublish keeps the publish button disabled.
  return (
    <>
      <DialogHeader
        title={t('layout.workspace-bundle-save-title')}
        subtitle={t('layout.workspace-bundle-save-subtitle')}
      />
      <DialogContentSection className="flex flex-col gap-ds-12">
        {state.isLoading && !review && (
          <p role="status" className="flex items-center gap-ds-8 text-ds-ink-muted-default">
            <LoaderCircle aria-hidden className="size-icon-md animate-spin" />
            {t('layout.workspace-bundle-save-preparing-review')}
          </p>
        )}
        {state.error && <FailureNotice text={state.error} />}
        {review && (
          <PublishReview
            publish={publish}
            review={review}
            onApplyRequirements={() => {
              onApplyRequirements(review.requirements);
              onOpenChange(false);
            }}
          />
        )}
        {publishedHandle && (
          <PublishedHandle handle={publishedHandle} hasConcurrentEdits={state.hasConcurrentEdits} />
        )}
      </DialogContentSection>
      <DialogFooter
        showCancelButton
        cancelButtonText={publishedHandle ? t('chat.done') : t('layout.cancel')}
        isBusy={isBusy}
        onCancel={() => onOpenChange(false)}
        showConfirmButton={!publishedHandle}
        {...(alreadyPublished
          ? {
              confirmButtonText: t(
                `layout.workspace-bundle-save-${isBusy ? 'saving' : 'finish-saving'}-locally`,
              ),
              // This branch doesn't ask isReadyToPublish, since the version is already in the
              // cloud and just its local record is open.
              onConfirm: () => void publish.finishSavingLocally(),
            }
          : {
              confirmButtonText: t(
                `layout.workspace-bundle-save-${isBusy ? 'publishing' : 'publish-version'}`,
              ),
              confirmButtonDisabled: !isReadyToPublish(state),
              onConfirm: () => void publish.publish(),
            })}
      />
    </>
  );
}
