/*
 * Shows the terms on which one MCP server would start, such as its command or endpoint, digests,
 * secrets and public values, and offers to approve that start. Approval is offered only for a
 * destination that has both digests and the command or endpoint its kind calls for; otherwise a
 * text chosen by kind says what is in the way. Missing secrets leave the button visible but
 * disabled, next to a list of their names. The parent decides what is approved and which secrets
 * are missing, and the click goes to `install.approveAction`.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { McpDestination } from '#api/bundle-installs.ts';
import { showOnOneLine } from '#api/hidden-characters.ts';
import { mcpStartAction } from '#api/workspace-bundles.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import type { BundleInstall } from './bundle-install.ts';
import { BusyButton } from './install-controls.tsx';

interface McpDestinationCardProps {
  install: BundleInstall;
  destination: McpDestination;
  isApproved: boolean;
  /**
   * Slots without a usable value. A single entry is enough to disable the approval.
   */
  missingSecretSlots: string[];
}

/** Shows what an MCP server runs, reaches and receives, and asks the user to approve its start. */
export function McpDestinationCard(props: McpDestinationCardProps) {
  const { install, destination, isApproved, missingSecretSlots } = props;
  const { t } = useTranslation();
  const { mcp_id: name, destination_kind: kind } = destination;
  // Decides with `isApproved` which one of three things the card shows: the approved mark, the
  // approve button, or the obstacle. An approval that was already given wins, so an approved
  // server shows no obstacle even if it couldn't be approved now.
  const canApprove = isApprovable(destination);
  const action = mcpStartAction(name);
  return (
    <section
      aria-label={name}
      className="flex flex-col gap-ds-8 rounded-field bg-ds-neutral-subtle-default p-ds-12"
    >
      <header className="flex items-start justify-between gap-ds-8">
        <div className="wrap-anywhere min-w-0">
          <h4 className="font-medium text-ds-ink-default-default">{name}</h4>
          <p className="text-ds-text-meta">
            {t('layout.workspace-bundle-mcp-destination-kind', { kind })}
          </p>
        </div>
        {isApproved && (
          <span className="flex shrink-0 items-center gap-1 text-ds-success-text">
            <Check aria-hidden className="size-icon-md" />
            {t('layout.approved')}
          </span>
        )}
        {!isApproved && canApprove && (
          <BusyButton
            install={install}
            busyKey={action}
            variant="secondary"
            disabled={missingSecretSlots.length > 0}
            aria-label={t('layout.workspace-bundle-approve-mcp-destination', { name })}
            onClick={() => void install.approveAction(action)}
          >
            {t('layout.approve')}
          </BusyButton>
        )}
      </header>
      <Terms destination={destination} />
      {!isApproved && canApprove && missingSecretSlots.length > 0 && (
        <p className="text-ds-warning-text">
          {t('layout.workspace-bundle-add-required-secrets', {
            names: joinList(missingSecretSlots),
          })}
        </p>
      )}
      {!isApproved && !canApprove && (
        <p className="text-ds-error-text">{t(`layout.workspace-bundle-${obstacleOf(kind)}`)}</p>
      )}
    </section>
  );
}

/** Only fully described servers can be approved. */
function isApprovable(destination: McpDestination): boolean {
  const { destination_kind: kind, executable_command, endpoint_url } = destination;
  const isDescribed = destination.definition_digest && destination.attestation_digest;
  // Each kind needs its own field: `stdio` a command, `http` an endpoint. Every other kind gives
  // false whatever is filled in, so `stdio_unstable` with a command and both digests still can't
  // be approved. Empty strings count as absent, and `Boolean` is needed because the chain may
  // yield a string or undefined.
  const hasPlace = kind === 'stdio' ? executable_command : kind === 'http' && endpoint_url;
  return Boolean(isDescribed && hasPlace);
}

/**
 * Returns the end of a translation key that the caller completes. The last line also serves plain
 * `stdio` and `http` destinations, which get here when a digest, the command or the endpoint is
 * absent.
 */
function obstacleOf(kind: string) {
  if (kind === 'stdio_unstable') return 'mcp-executable-unpinned';
  if (kind === 'http_secret_unavailable') return 'secret-http-unavailable';
  return 'mcp-definition-unavailable';
}

function Terms({ destination }: { destination: McpDestination }) {
  const { t } = useTranslation();
  const { mcp_id: name, secret_slots, secret_environment_bindings = [] } = destination;
  const unavailable = t('layout.unavailable');
  // Tested by prefix, so that `stdio_unstable` shows its command as well, although it can't be
  // approved. All other kinds show the endpoint.
  const isProcess = destination.destination_kind.startsWith('stdio');
  // Bindings are preferred because they also tell which variable receives the secret, as in `token
  // → API_TOKEN`. Without bindings only the slot names are listed.
  const secrets =
    secret_environment_bindings.length > 0
      ? secret_environment_bindings.map(
          ({ slot_id, environment_variable }) => `${slot_id} → ${environment_variable}`,
        )
      : secret_slots;
  // The placeholder for an absent command keeps the first place, so that the first argument can't
  // be mistaken for the command. Each token has a box of its own, which shows an argument with
  // spaces as one argument. An absent endpoint becomes an empty string first, and that gives way
  // to "not provided".
  return (
    <dl className="grid gap-ds-8 text-ds-text-meta">
      {isProcess ? (
        <Term label={t('layout.workspace-bundle-command-and-arguments')}>
          <span dir="ltr" className="flex flex-wrap gap-1 font-mono">
            {[destination.executable_command || unavailable, ...destination.argument_preview].map(
              (token, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: an argument may come twice.
                <span key={index} className="rounded-4 bg-ds-neutral-default-default px-1">
                  {showOnOneLine(token)}
                </span>
              ),
            )}
          </span>
        </Term>
      ) : (
        <Term label={t('layout.workspace-bundle-endpoint')}>
          {showOnOneLine(destination.endpoint_url ?? '') || t('layout.not-provided')}
        </Term>
      )}
      <Term label={t('layout.workspace-bundle-working-directory-scope')}>
        {showOnOneLine(destination.cwd_scope) || t('layout.workspace-bundle-workspace-default')}
      </Term>
      <Term label={t('layout.workspace-bundle-definition')}>
        <p>{destination.definition_ref}</p>
        <p>SHA-256: {destination.definition_digest || unavailable}</p>
      </Term>
      <Term label={t('layout.workspace-bundle-destination-attestation')}>
        {destination.attestation_digest || unavailable}
      </Term>
      <Term label={t('layout.workspace-bundle-local-secrets-sent')}>
        {secrets.length === 0 && t('layout.none')}
        {secrets.map((secret) => (
          <p key={secret}>{showOnOneLine(secret)}</p>
        ))}
      </Term>
      <Term label={t('layout.workspace-bundle-public-environment-sent')}>
        <OpenValues
          label={t('layout.workspace-bundle-public-environment-for', { name })}
          values={destination.public_environment}
        />
      </Term>
      <Term label={t('layout.workspace-bundle-public-headers-sent')}>
        <OpenValues
          label={t('layout.workspace-bundle-public-headers-for', { name })}
          values={destination.public_headers}
        />
      </Term>
    </dl>
  );
}

/**
 * The `div` keeps a label and its value together as one item of the grid; HTML allows it as a
 * group inside a `dl`.
 */
function Term({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className="wrap-anywhere text-ds-ink-default-default">{children}</dd>
    </div>
  );
}

interface OpenValuesProps {
  label: string;
  /**
   * The type is that of the headers, but the public environment is passed here too, so both lists
   * need entries of the same shape.
   */
  values: McpDestination['public_headers'];
}

/**
 * Lists names with the digest of each value, as the value itself isn't shown. The names are also
 * the React keys, so they have to be unique within a list. An empty list returns plain text and no
 * `ul`, and a long one scrolls within a fixed height so that it doesn't stretch the card.
 */
function OpenValues({ label, values }: OpenValuesProps) {
  const { t } = useTranslation();
  if (values.length === 0) return t('layout.none');
  return (
    <ul aria-label={label} className="max-h-32 overflow-y-auto">
      {values.map(({ name, value_digest }) => (
        <li key={name}>
          {showOnOneLine(name)} · SHA-256 {value_digest}
        </li>
      ))}
    </ul>
  );
}
