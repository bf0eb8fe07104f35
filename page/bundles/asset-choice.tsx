/*
 * Shows the files that belong to a bundle under review and lets the author supply or confirm them.
 * AssetChoice gives each manual asset its own file picker, and passes prepared assets to a list
 * with one switch for all of them. Choices aren't kept here: they go to the publish object through
 * chooseFile and confirmPackage, and come back through its store. Once alreadyPublished is set,
 * the pickers, the limit notice and the switch disappear, while the list of prepared files
 * remains.
 */
import { FileUp } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { type BundleAsset, type BundleReview, stripBundleScheme } from '#api/workspace-bundles.ts';
import { formatByteSize } from '#page/foundation/texts/formats.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { Confirmation } from '#page/kit/components/confirmation.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import type { BundlePublish } from './publish.ts';
import { assetCountOf, limitMessage, manualAssetsOf, preparedBytesOf } from './publish-state.ts';

interface AssetChoiceProps {
  publish: BundlePublish;
  review: BundleReview;
  /**
   * Disables the file inputs and is passed on to the confirmation switch; what has been chosen
   * stays visible.
   */
  isFixed: boolean;
}

/** The bundle's files. The author chooses each one, or confirms those of an imported plugin. */
export function AssetChoice({ publish, review, isFixed }: AssetChoiceProps) {
  const { t } = useTranslation();
  const { alreadyPublished, files } = useStore(publish.store);
  // limitMessage serves as a selector, so the message is worked out again whenever the store
  // changes, for example after a file is chosen. An empty result shows no notice.
  const limit = useStore(publish.store, limitMessage);
  const count = assetCountOf(review);
  return (
    <ReviewCard
      title={t('layout.workspace-bundle-save-assets-title', { count })}
      description={t(
        `layout.workspace-bundle-save-assets-${alreadyPublished ? 'already-verified' : 'description'}`,
      )}
    >
      {!alreadyPublished && (
        <>
          {limit && <Notice tone="error">{limit}</Notice>}
          {count === 0 && <p>{t('layout.workspace-bundle-save-no-assets')}</p>}
          {manualAssetsOf(review).map((reference) => (
            <FileRow
              key={reference}
              path={stripBundleScheme(reference)}
              file={files.get(reference)}
              isFixed={isFixed}
              onChoose={(file) => publish.chooseFile(reference, file)}
            />
          ))}
        </>
      )}
      {review.prepared_assets && review.prepared_assets.length > 0 && (
        <PreparedAssets
          publish={publish}
          review={review}
          isFixed={isFixed}
          assets={review.prepared_assets}
        />
      )}
    </ReviewCard>
  );
}

interface FileRowProps {
  /**
   * The reference without its bundle scheme, for display only. The full reference remains the key
   * under which the file is stored.
   */
  path: string;
  file: File | undefined;
  isFixed: boolean;
  /**
   * Called only with an actual file, never for a selection that was cancelled.
   */
  onChoose: (file: File) => void;
}

/**
 * The label encloses the visually hidden input, so a click anywhere in the row opens the file
 * dialog, and the has-* classes can style the row by the input's focus and disabled state. The
 * path is always laid out left to right, while the file name takes its direction from its own
 * text.
 */
function FileRow({ path, file, isFixed, onChoose }: FileRowProps) {
  const { t } = useTranslation();
  return (
    <label className="relative flex cursor-pointer items-center gap-ds-12 rounded-field bg-ds-neutral-subtle-default p-ds-12 transition-colors has-focus-visible:ring-2 has-focus-visible:ring-ds-ring-focus has-disabled:cursor-default has-enabled:hover:bg-ds-neutral-subtle-hover">
      <span className="min-w-0 flex-1">
        <span dir="ltr" className="block truncate text-ds-ink-default-default">
          {path}
        </span>
        <span dir="auto" className="block truncate text-ds-text-meta">
          {file?.name ?? t('layout.workspace-bundle-save-choose-local-file')}
        </span>
      </span>
      <FileUp aria-hidden className="size-icon-md shrink-0" />
      <input
        type="file"
        disabled={isFixed}
        className="sr-only"
        onChange={({ target }) => {
          // The list is empty when nothing was selected. chosen is then undefined, and the file
          // chosen earlier stays in place.
          const [chosen] = target.files ?? [];
          if (chosen) onChoose(chosen);
          // Otherwise choosing the same file again, after a change, would have no effect.
          target.value = '';
        }}
      />
    </label>
  );
}

/**
 * Lists the files of an imported package, which are confirmed together and not picked one by one.
 * AssetChoice renders this only for a list that isn't empty, so count is at least 1.
 */
function PreparedAssets({
  publish,
  review,
  isFixed,
  assets,
}: AssetChoiceProps & { assets: BundleAsset[] }) {
  const { t } = useTranslation();
  // The visibility is part of the confirmation's text, so the author agrees to an upload under the
  // visibility that is set at that moment.
  const { alreadyPublished, isPackageConfirmed, visibility } = useStore(publish.store);
  const count = assets.length;
  // The same text appears in the description and in the confirmation, so the size agreed to is the
  // size shown above the list.
  const size = formatByteSize(preparedBytesOf(review));
  return (
    <div className="flex flex-col gap-ds-8 rounded-field border border-ds-hairline-default-default p-ds-12">
      <p className="font-medium text-ds-ink-default-default">
        {t('layout.workspace-bundle-save-imported-package-files-title', { count })}
      </p>
      <p className="text-ds-text-meta">
        {t('layout.workspace-bundle-save-imported-package-files-description', { size })}
      </p>
      <div className="max-h-60 overflow-y-auto">
        <LongList items={assets} textOf={({ logical_path }) => logical_path} rowHeight={44}>
          {(part) => (
            <ul>
              {part.map((asset) => (
                <li key={asset.logical_path} className="wrap-anywhere py-1 text-ds-text-meta">
                  <span className="block text-ds-ink-default-default">
                    {stripBundleScheme(asset.logical_path)}
                  </span>
                  {describeAsset(asset, t)}
                </li>
              ))}
            </ul>
          )}
        </LongList>
      </div>
      {!alreadyPublished && (
        <Confirmation
          control="switch"
          className="px-ds-16 py-ds-8"
          label={t('layout.workspace-bundle-save-confirm-package-upload')}
          text={t('layout.workspace-bundle-save-upload-imported-package-files', {
            count,
            size,
            visibility: t(`layout.workspace-bundle-save-visibility-${visibility}-adjective`),
          })}
          isGiven={isPackageConfirmed}
          isFixed={isFixed}
          onChange={publish.confirmPackage}
        />
      )}
    </div>
  );
}

/**
 * Puts the details of a file on one line: size, media type, a mark if it is executable, provenance
 * and the start of its digest.
 */
function describeAsset(asset: BundleAsset, t: Translate): string {
  const { size_bytes, media_type, executable, provenance, content_digest } = asset;
  // The conditional spread adds no element at all for an ordinary file; an empty string would
  // leave two separators side by side. Only the first 12 digits of the digest are shown, so one
  // that begins with 0123456789abcdef reads "sha256:0123456789ab…".
  return [
    formatByteSize(size_bytes),
    media_type,
    ...(executable ? [t('layout.workspace-bundle-save-executable')] : []),
    provenance,
    `sha256:${content_digest.slice(0, 12)}…`,
  ].join(' · ');
}
