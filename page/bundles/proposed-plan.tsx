/*
 * Lists what an install plan would do and turns the user's agreement into a call of
 * install.approve(). The plan is only read: the approval mode, the asset totals, then connectors,
 * folders, scripts and MCP destinations become list items. With the full_access profile the button
 * just opens a dialog, whose confirmation makes the call; with other profiles the button makes it
 * directly. Whether that dialog is open is the one piece of state kept here.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { InstallPlan } from '#api/bundle-installs.ts';
import { showOnOneLine } from '#api/hidden-characters.ts';
import { approvalModeNames } from '#page/foundation/spaces/approval-modes.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import type { BundleInstall } from './bundle-install.ts';
import { BusyButton } from './install-controls.tsx';

interface ProposedPlanProps {
  install: BundleInstall;
  plan: InstallPlan;
}

/** Asks the user to approve what the installation will do. */
export function ProposedPlan({ install, plan }: ProposedPlanProps) {
  const { t } = useTranslation();
  const [isConfirming, setIsConfirming] = useState(false);
  // Decides both the warning colour of the mode line and the extra confirmation, so the two can't
  // disagree.
  const hasFullAccess = plan.permission_profile === 'full_access';
  // A plan may come without mcp_destinations, hence the default; the other lists are mapped as
  // they are and have to be present. The name count matters, because i18next chooses the plural
  // form by it.
  const { asset_count: count, asset_bytes: bytes, mcp_destinations = [] } = plan;
  return (
    <ReviewCard
      title={t('layout.workspace-bundle-review-installation')}
      description={t('layout.workspace-bundle-review-installation-description')}
    >
      <ul className="wrap-anywhere flex flex-col gap-1 rounded-field bg-ds-neutral-subtle-default p-ds-12 text-ds-ink-default-default">
        <li className={hasFullAccess ? 'text-ds-warning-text' : undefined}>
          {t('layout.workspace-bundle-approval-mode-label')}{' '}
          {approvalModeNames(t)[plan.permission_profile] ?? plan.permission_profile}
        </li>
        <li>{t('layout.workspace-bundle-assets-summary', { count, bytes })}</li>
        {plan.connector_slots.map(({ slot_id, connector_id: connector, required_grants }) => (
          <li key={slot_id}>
            {t('layout.workspace-bundle-connector-grants', {
              connector,
              grants: joinList(required_grants) || t('layout.none-lowercase'),
            })}
          </li>
        ))}
        {plan.local_path_slots.map((name) => (
          <li key={name}>{t('layout.workspace-bundle-local-folder-access-item', { name })}</li>
        ))}
        {plan.script_actions.map((name) => (
          <li key={name} className="text-ds-warning-text">
            {t('layout.workspace-bundle-executable-action-item', { name })}
          </li>
        ))}
        {mcp_destinations.map(({ mcp_id, executable_command, argument_preview, endpoint_url }) => (
          <li key={mcp_id}>
            {t('layout.workspace-bundle-mcp-item', { name: mcp_id })}
            {executable_command && (
              <code dir="ltr" className="block">
                {showOnOneLine([executable_command, ...argument_preview].join(' '))}
              </code>
            )}
            {endpoint_url && (
              <code dir="ltr" className="block">
                {showOnOneLine(endpoint_url)}
              </code>
            )}
          </li>
        ))}
      </ul>
      <BusyButton
        install={install}
        busyKey="approval"
        className="self-start"
        onClick={() => (hasFullAccess ? setIsConfirming(true) : void install.approve())}
      >
        {t('layout.workspace-bundle-approve-installation')}
      </BusyButton>
      <AlertDialog
        isOpen={isConfirming}
        title={t('chat.approval-mode-full-access')}
        message={t('chat.approval-mode-full-access-confirmation')}
        confirmText={t('layout.continue')}
        onConfirm={() => void install.approve()}
        onClose={() => setIsConfirming(false)}
      />
    </ReviewCard>
  );
}
