/*
 * Renders the setup stage of an install proposal as three cards: local values, then folders and
 * connections, then actions and readiness. What is shown comes mostly from `view`, a snapshot
 * passed in by the parent, while clicks call methods of the shared `install` object; nothing here
 * changes the view itself. One set of bound ids, worked out from the view's bindings, goes to the
 * second and third card and decides whether a row offers a first choice, a change or an approval.
 * The install button in the last card stays disabled until the view reports that it is ready.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { InstallPlan, InstallProposalView } from '#api/bundle-installs.ts';
import { mcpStartAction } from '#api/workspace-bundles.ts';
import { gatewayProviderName } from '#page/connectors/index.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { type BundleInstall, findProvider } from './bundle-install.ts';
import { BusyButton } from './install-controls.tsx';
import { LocalValueForm } from './local-value-form.tsx';
import { McpDestinationCard } from './mcp-destination-card.tsx';

interface InstallSetupProps {
  install: BundleInstall;
  view: InstallProposalView;
  /**
   * Handed down to the connector rows, which call it before they send the user to the settings.
   */
  onLeave: () => void;
}

/** Asks for what only the user can provide: values, folders, connections and approvals. */
export function InstallSetup({ install, view, onLeave }: InstallSetupProps) {
  const { t } = useTranslation();
  const { install_plan: plan } = view.proposal;
  // A binding counts unless `current` is exactly false, so one without that field counts too.
  // Folder slots, connector slots and actions share this set. With `docs` at current false and
  // `mail` at current true the set holds only `mail`, so the row for `docs` offers to choose a
  // folder as if none had been picked.
  const bound = new Set(
    view.bindings.flatMap(({ slot_id, current }) => (current === false ? [] : [slot_id])),
  );
  // The "no folder or connector" text depends on the sum of both lists: one folder slot and no
  // connector gives 1 and hides it, and only 0 shows it.
  return (
    <>
      <ReviewCard title={t('layout.workspace-bundle-step-local-values')}>
        {view.value_requirements.length === 0 && (
          <p>{t('layout.workspace-bundle-no-local-values')}</p>
        )}
        {view.value_requirements.map((item) => (
          <LocalValueForm key={item.requirement_key} install={install} item={item} />
        ))}
      </ReviewCard>
      <ReviewCard title={t('layout.workspace-bundle-step-folders-connections')}>
        {plan.local_path_slots.map((slot) => (
          <SlotRow key={slot} name={slot} about={t('layout.workspace-bundle-local-folder-access')}>
            <BusyButton
              install={install}
              busyKey={slot}
              variant="secondary"
              onClick={() => void install.chooseFolder(slot)}
            >
              {t(`layout.workspace-bundle-${bound.has(slot) ? 'change' : 'choose'}-folder`)}
            </BusyButton>
          </SlotRow>
        ))}
        {plan.connector_slots.map((slot) => (
          <ConnectorRow
            key={slot.slot_id}
            install={install}
            slot={slot}
            onLeave={onLeave}
            isBound={bound.has(slot.slot_id)}
          />
        ))}
        {plan.local_path_slots.length + plan.connector_slots.length === 0 && (
          <p>{t('layout.workspace-bundle-no-folder-connector')}</p>
        )}
      </ReviewCard>
      <ActionsAndReadiness install={install} view={view} bound={bound} />
    </>
  );
}

interface SlotRowProps {
  name: string;
  about: string;
  /**
   * The control at the end of the row: a button, or a mark once nothing is left to do.
   */
  children: ReactNode;
}

/**
 * The text column may shrink and break anywhere, so that a long slot or action id wraps instead of
 * pushing the control out of the row. On a narrow screen the control moves to a line of its own.
 */
function SlotRow({ name, about, children }: SlotRowProps) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-ds-8 rounded-field bg-ds-neutral-subtle-default p-ds-12">
      <div className="wrap-anywhere min-w-0 flex-1 basis-40">
        <p className="font-medium text-ds-ink-default-default">{name}</p>
        <p className="text-ds-text-meta">{about}</p>
      </div>
      {children}
    </div>
  );
}

interface ConnectorRowProps {
  install: BundleInstall;
  slot: InstallPlan['connector_slots'][number];
  /**
   * Changes only the label of the button. Binding for the first time and binding again make the
   * same call.
   */
  isBound: boolean;
  onLeave: () => void;
}

/**
 * Without a matching provider there is nothing to bind, so the row then shows the raw connector id
 * and a button that leads to the connector settings.
 */
function ConnectorRow({ install, slot, isBound, onLeave }: ConnectorRowProps) {
  const { t } = useTranslation();
  const { slot_id, connector_id, required_grants } = slot;
  // The selector returns just the lookup's result, so other changes in the store don't render this
  // row again. When a matching provider turns up in the store, the row switches from "connect" to
  // "use" without needing a new view.
  const provider = useStore(install.store, ({ providers }) =>
    findProvider(providers, connector_id),
  );
  // An empty joined text is falsy and gives way to the word for "none", so the sentence about
  // grants never ends in a blank.
  const names = joinList(required_grants) || t('layout.none');
  return (
    <SlotRow
      name={provider ? gatewayProviderName(provider) : connector_id}
      about={t('layout.workspace-bundle-grants', { names })}
    >
      {provider ? (
        <BusyButton
          install={install}
          busyKey={slot_id}
          variant="secondary"
          onClick={() => void install.bindConnection(slot_id, connector_id)}
        >
          {t(`layout.workspace-bundle-${isBound ? 'rebind' : 'use'}-connection`)}
        </BusyButton>
      ) : (
        <Button
          variant="secondary"
          size="sm"
          onClick={() => {
            // The installation continues when the dialog is opened again.
            onLeave();
            openSettingsSection('connectors');
          }}
        >
          {t('setting.connect')}
        </Button>
      )}
    </SlotRow>
  );
}

interface ActionsProps {
  install: BundleInstall;
  view: InstallProposalView;
  /** The slots and actions that have a folder, a connection or an approval. */
  bound: ReadonlySet<string>;
}

/**
 * Splits approvals into two kinds: each MCP destination gets a card with its terms, and each
 * remaining script action gets a plain row. Both end in `install.approveAction` with an action id.
 */
function ActionsAndReadiness({ install, view, bound }: ActionsProps) {
  const { t } = useTranslation();
  const { proposal, readiness, value_requirements: values } = view;
  // A plan may come without `mcp_destinations`, and the mapping below needs an array.
  // `script_actions` has no such default, so the plan has to contain it.
  const { script_actions, mcp_destinations: destinations = [] } = proposal.install_plan;
  // The start of an MCP server may also be listed among the script actions. This set removes it
  // there, so that it is approved on the card that shows its terms and not a second time in a bare
  // row. A destination `search` and the actions [start of `search`, `build`] give one card and one
  // row, for `build`.
  const starts = new Set(destinations.map(({ mcp_id }) => mcpStartAction(mcp_id)));
  // A secret counts only when it is both configured and available; one that was saved but can't be
  // reached now is missing again, and so is a key with no requirement at all. The key has to match
  // exactly: slot `token` of server `search` is looked up as `mcp_secret:search:token`.
  const isGiven = (key: string) =>
    values.some((one) => one.requirement_key === key && one.configured && one.available);
  // Readiness is taken from the view and not worked out from `bound`, so the list of missing
  // requirements and the disabled button can't disagree. Once the state is `materialized` a text
  // replaces the button. A pending reconfiguration changes only the label: the click still calls
  // `materialize`.
  return (
    <ReviewCard title={t('layout.workspace-bundle-step-actions-readiness')}>
      {destinations.map((destination) => {
        const { mcp_id, secret_slots } = destination;
        // Approvals are stored under this id, and the card passes the same id to `approveAction`.
        // If the two were formed differently, an approved server would keep asking for approval.
        const action = mcpStartAction(mcp_id);
        return (
          <McpDestinationCard
            key={mcp_id}
            destination={destination}
            isApproved={bound.has(action)}
            missingSecretSlots={secret_slots.filter(
              (slot) => !isGiven(`mcp_secret:${mcp_id}:${slot}`),
            )}
            install={install}
          />
        );
      })}
      {script_actions
        .filter((action) => !starts.has(action))
        .map((action) => (
          <SlotRow
            key={action}
            name={action}
            about={t('layout.workspace-bundle-action-may-execute')}
          >
            {bound.has(action) ? (
              <Check
                role="img"
                aria-label={t('layout.approved')}
                className="size-icon-md text-ds-success-text"
              />
            ) : (
              <BusyButton
                install={install}
                busyKey={action}
                variant="secondary"
                onClick={() => void install.approveAction(action)}
              >
                {t('layout.approve')}
              </BusyButton>
            )}
          </SlotRow>
        ))}
      {readiness.ready ? (
        <p className="text-ds-success-text">{t('layout.workspace-bundle-bindings-available')}</p>
      ) : (
        <Notice tone="warning" title={t('layout.workspace-bundle-still-required')}>
          <ul className="list-disc ps-ds-16">
            {readiness.missing_requirements.map((requirement) => (
              <li key={requirement}>{requirement}</li>
            ))}
          </ul>
        </Notice>
      )}
      {proposal.state === 'materialized' ? (
        <p className="text-ds-text-meta">
          {t('layout.workspace-bundle-changes-saved-description')}
        </p>
      ) : (
        <BusyButton
          install={install}
          busyKey="materialize"
          className="self-start"
          disabled={!readiness.ready}
          onClick={() => void install.materialize()}
        >
          {t(
            proposal.error_code === 'bundle_reconfiguration_pending'
              ? 'layout.workspace-bundle-sync-local-changes'
              : 'layout.workspace-bundle-install-files-action',
          )}
        </BusyButton>
      )}
    </ReviewCard>
  );
}
