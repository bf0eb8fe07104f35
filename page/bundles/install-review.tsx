/*
 * Presents a fetched revision for confirmation before anything is created. InstallReview derives
 * the counts, the setup list and the requested grants from the revision it is given, and holds no
 * local state. requiredSetupItems flattens the manifest's needs into lines of text, while Details
 * offers the packaged files and the whole manifest for inspection. Confirming calls start on the
 * shared installer, and the busy key "start" ties the button to that work.
 */
import { useTranslation } from 'react-i18next';
import { type CatalogRevision, isBundleReference } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { approvalModeNames } from '#page/foundation/spaces/approval-modes.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { Notice } from '#page/kit/components/notice.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { BundleFile } from './bundle-file.tsx';
import type { BundleInstall } from './bundle-install.ts';
import { BusyButton, ImportAnother } from './install-controls.tsx';

interface InstallReviewProps {
  install: BundleInstall;
  /**
   * Must be the revision in the installer's store. start reads it from there, so with another one
   * here the user would confirm something different from what is shown.
   */
  revision: CatalogRevision;
}

/** What the user should know before a Space is created for the bundle. */
export function InstallReview({ install, revision }: InstallReviewProps) {
  const { t } = useTranslation();
  // Without an email the confirm button is disabled. start has a check of its own and does nothing
  // without an actor.
  const email = useAuthStore((state) => state.email);
  const { manifest, assets, revision_id } = revision;
  const { permissions, connectors, mcpServers, environment } = manifest.spec;
  // Counts optional variables too, and the secret slots of each server without merging equal
  // names. Two variables and one server with three slots give 5.
  const values = [
    ...(environment?.variables ?? []),
    ...mcpServers.flatMap(({ secretSlots }) => secretSlots),
  ];
  // Pairs of label and text. The label is also the React key, so no two tiles may share one. A
  // profile without a display name appears as its raw value.
  const tiles = [
    [
      t('layout.workspace-bundle-approval-mode'),
      approvalModeNames(t)[permissions.profile] ?? permissions.profile,
    ],
    [
      t('layout.workspace-bundle-assets'),
      t('layout.workspace-bundle-verified-file-count', { count: assets.length }),
    ],
    [
      t('setting.connectors'),
      t('layout.workspace-bundle-requested-count', { count: connectors.length }),
    ],
    [
      t('layout.workspace-bundle-local-requirements'),
      t('layout.workspace-bundle-value-count', { count: values.length }),
    ],
  ];
  // Empty if the bundle needs nothing from the user, and the section is then left out.
  const setup = requiredSetupItems(manifest, t);
  return (
    <>
      <ReviewCard
        title={<bdi>{manifest.metadata.name}</bdi>}
        description={<span className="wrap-anywhere">{revision_id}</span>}
      >
        <dl className="grid grid-cols-2 gap-ds-8">
          {tiles.map(([label, text]) => (
            <div key={label} className="rounded-field bg-ds-neutral-subtle-default p-ds-8">
              <dt className="text-ds-text-meta">{label}</dt>
              <dd className="wrap-anywhere font-medium text-ds-ink-default-default">{text}</dd>
            </div>
          ))}
        </dl>
        {setup.length > 0 && (
          <section>
            <h4 className="font-medium text-ds-ink-default-default">
              {t('layout.workspace-bundle-required-setup')}
            </h4>
            <ul className="wrap-anywhere list-disc ps-ds-16">
              {setup.map((item) => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          </section>
        )}
        {connectors.map(({ id, connector, requiredGrants }) => (
          <div key={id} className="rounded-field bg-ds-neutral-subtle-default p-ds-8">
            <p className="font-medium text-ds-ink-default-default">{connector}</p>
            <p className="text-ds-text-meta">
              {t('layout.workspace-bundle-grants', {
                names:
                  joinList(requiredGrants) || t('layout.workspace-bundle-no-additional-grants'),
              })}
            </p>
          </div>
        ))}
        <Details revision={revision} />
      </ReviewCard>
      <Notice tone="neutral" title={t('layout.workspace-bundle-secrets-excluded')}>
        <p>{t('layout.workspace-bundle-secrets-excluded-description')}</p>
      </Notice>
      <div className="flex flex-wrap gap-ds-8">
        <BusyButton
          install={install}
          busyKey="start"
          disabled={!email}
          onClick={() => void install.start()}
        >
          {t('layout.workspace-bundle-confirm-create')}
        </BusyButton>
        <ImportAnother install={install} />
      </div>
    </>
  );
}

function Details({ revision }: { revision: CatalogRevision }) {
  const { t } = useTranslation();
  // The digest is shown as the revision states it and isn't computed here. It is laid out left to
  // right with the paths and the JSON, whatever the language of the page.
  const { manifest, manifest_digest, assets } = revision;
  return (
    <details>
      <summary className="cursor-pointer rounded-field text-ds-ink-default-default outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus">
        {t('layout.workspace-bundle-inspect-manifest')}
      </summary>
      <div dir="ltr" className="wrap-anywhere mt-ds-8 flex flex-col gap-ds-8 text-ds-text-meta">
        <p>Manifest SHA-256: {manifest_digest}</p>
        {assets.length === 0 && <p>{t('layout.workspace-bundle-no-packaged-assets')}</p>}
        {assets.map((file) => (
          <BundleFile key={file.logical_path} revision={revision} file={file} />
        ))}
        <pre className="max-h-80 overflow-auto whitespace-pre-wrap rounded-field bg-ds-neutral-subtle-default p-ds-8 font-mono">
          {JSON.stringify(manifest, null, 2)}
        </pre>
      </div>
    </details>
  );
}

/** Lists what the user will have to provide or approve. */
function requiredSetupItems({ spec }: WorkspaceConfiguration, t: Translate): string[] {
  // Entries that ask nothing of the user become empty arrays, which flatMap drops: contexts other
  // than local folders with a slot, and skills whose ref is no bundle reference. A server "files"
  // with the slots "a" and "b" gives two secret items and, further down, one approval item.
  const items = [
    ...(spec.environment?.variables ?? []).map(({ name, required }) =>
      t(`layout.workspace-bundle-${required ? 'required' : 'optional'}-value`, { name }),
    ),
    ...spec.mcpServers.flatMap(({ id: server, secretSlots }) =>
      secretSlots.map((slot) => t('layout.workspace-bundle-local-secret-item', { server, slot })),
    ),
    ...spec.context.flatMap(({ kind, slot }) =>
      kind === 'local_path_slot' && slot
        ? [t('layout.workspace-bundle-local-folder-item', { name: slot })]
        : [],
    ),
    ...spec.connectors.map(({ connector, connectionSlot: slot }) =>
      t('layout.workspace-bundle-connection-item', { connector, slot }),
    ),
    ...spec.mcpServers.map(({ id: name }) =>
      t('layout.workspace-bundle-approve-local-mcp-item', { name }),
    ),
    ...spec.skills.flatMap(({ ref: name }) =>
      isBundleReference(name)
        ? [t('layout.workspace-bundle-approve-skill-code-item', { name })]
        : [],
    ),
  ];
  // The list uses these texts as React keys, so equal ones have to be merged. A Set keeps the
  // place of the first, so the order above is also the order on screen.
  return [...new Set(items)];
}
