/*
 * Turns the gateway's records into what the pages show: names, counts, labels, ways to sign in and
 * the fields of a form. The functions are pure and hold no state; those that need texts are given
 * `t`. The sign-in options are put in order first, the preferred type is picked from them, and the
 * fields follow from the chosen option.
 */
import type {
  GatewayAction,
  GatewayAuthField,
  GatewayAuthOption,
  GatewayProvider,
} from '#api/connector-gateway.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';

/**
 * An empty display name falls back to the service's id too.
 */
export function gatewayProviderName({ displayName, service }: GatewayProvider): string {
  return displayName || service;
}

/**
 * A virtual connection doesn't count, even if it is configured; a missing one gives false.
 */
export function isGatewayProviderConnected({ connection }: GatewayProvider): boolean {
  return connection?.configured === true && connection.virtual !== true;
}

/**
 * A given count wins over the list, even when it is 0.
 */
export function gatewayActionCount({ action_count, actions }: GatewayProvider): number {
  if (typeof action_count === 'number') return action_count;
  return Array.isArray(actions) ? actions.length : 0;
}

export function gatewayActionLabel({ name, id }: GatewayAction, t: Translate): string {
  return name || id || t('connectors.unnamed-action');
}

/**
 * An unknown type is shown as it came.
 */
export function gatewayAuthTypeLabel(type: string, t: Translate): string {
  switch (type) {
    case 'api_key':
      return t('connectors.auth-api-key');
    case 'custom_credential':
      return t('connectors.auth-credential');
    case 'oauth2':
      return t('connectors.auth-oauth');
    case 'no_auth':
      return t('connectors.auth-none');
    default:
      return type;
  }
}

/** The simplest first, and unknown ones last. */
const AUTH_ORDER = ['api_key', 'custom_credential', 'no_auth', 'oauth2'];

/**
 * Unknown types get 4, one more than "oauth2" with 3.
 */
function rankOf({ type }: GatewayAuthOption): number {
  const rank = AUTH_ORDER.indexOf(type);
  return rank < 0 ? AUTH_ORDER.length : rank;
}

/**
 * Without detailed options, the bare types are used in the order given. Otherwise a sorted copy is
 * returned, so the record, which may be cached, stays unchanged.
 */
export function gatewayAuthOptions({ auth, authTypes = [] }: GatewayProvider): GatewayAuthOption[] {
  if (!auth?.length) return authTypes.map((type) => ({ type }));
  return auth.toSorted((one, other) => rankOf(one) - rankOf(other));
}

/** That of the connection, if there is one. */
export function preferredGatewayAuthType(provider: GatewayProvider): string | undefined {
  // A connection's type that is no longer offered gives way to the first option; without options
  // the result is undefined.
  const options = gatewayAuthOptions(provider);
  const current = provider.connection?.authType;
  return options.some(({ type }) => type === current) ? current : options[0]?.type;
}

/** What the user is asked for. */
export function gatewayAuthFields(
  option: GatewayAuthOption | undefined,
  t: Translate,
): GatewayAuthField[] {
  if (option?.type === 'custom_credential') return option.fields ?? [];
  // Other types, and no option at all, need no input.
  if (option?.type !== 'api_key') return [];
  const { label, placeholder, description, extraFields = [] } = option;
  return [
    {
      key: 'apiKey',
      label: label || t('connectors.auth-api-key'),
      inputType: 'password',
      required: true,
      secret: true,
      placeholder,
      description,
    },
    ...extraFields,
  ];
}

/** Names of services are written in many ways: "google_drive", "Google Drive", "google-drive". */
export function normalizeServiceName(name: string): string {
  // All three become "googledrive". A name without Latin letters or digits becomes empty.
  return name.toLowerCase().replace(/[^a-z0-9]+/g, '');
}
