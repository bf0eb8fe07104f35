/*
 * Keeps which of the built-in services each account has connected, and answers the routes through
 * which that is seen and changed. A connection comes about in one of two ways: connect checks the
 * given values and stores them at once, while a service with an oauth2 entry goes through
 * askForConsent, which hands out a random state, and answerConsent, which uses it up. Both end in
 * keep, which writes under the key that connectionOf reads. Connections are kept in the records,
 * but open questions only in this object's memory, so they are gone after a restart.
 */
import { randomBytes } from 'node:crypto';
import type { CloudRequests } from '#api/cloud.ts';
import type { GatewayProvider, GatewayProviders } from '#api/connector-gateway.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { Account } from '../accounts.ts';
import { type Connected, type OfferedService, offeredServices } from './services.ts';

const CONSENT_PERIOD_MS = 10 * 60_000;
const DEFAULT_PAGE_SIZE = 24;
/** The path of the consent pages. */
export const CONSENT_PATH = '/connect/';

interface Connection extends Connected {
  authType: string;
  name: string;
  /** The name of the connected account, for the user. */
  profile?: string;
}

/** A connection that the user has yet to agree to. */
export interface Consent {
  service: string;
  account: Account;
  startedAt: number;
}

/** Connects the users' agents to services that are part of this program. */
export class Gateway {
  readonly services: Record<string, OfferedService>;
  private readonly connections;
  /** By a random key that can't be guessed. */
  private readonly consents = new Map<string, Consent>();

  constructor(records: Records) {
    this.services = offeredServices(records);
    this.connections = records.table<Connection>('connections');
  }

  connectionOf(account: Account, service: string): Connection | undefined {
    return this.connections.get(keyOf(account, service));
  }

  connect(account: Account, service: string, authType: string, values: Record<string, string>) {
    const { about, check } = this.find(service);
    // A service that lists oauth2 is turned away here as well, because such a connection may only
    // come from answerConsent, after the user has agreed. Other types must be among those that the
    // service lists: world_clock accepts no_auth and nothing else.
    if (authType === 'oauth2' || !about.auth?.some(({ type }) => type === authType)) {
      throw new Refused(
        422,
        say("{name} can't be connected in this way", { name: about.displayName }),
      );
    }
    // check throws before anything is stored, so a failed attempt leaves an earlier connection as
    // it was. For a service without a check, the given values are dropped and an empty object is
    // stored.
    const kept = check?.(values) ?? {};
    this.keep(account, service, { authType, values: kept });
  }

  disconnect(account: Account, service: string): void {
    if (!this.connectionOf(account, service)) throw new Refused(404, 'It is not connected');
    this.connections.remove(keyOf(account, service));
  }

  /** Returns the key that is part of the consent page's address. */
  askForConsent(account: Account, service: string): string {
    if (!this.find(service).about.auth?.some(({ type }) => type === 'oauth2')) {
      throw new Refused(422, say('This service has no sign-in'));
    }
    // Old questions are only cleared when a new one is asked. That is enough, because consent
    // looks at the age itself and doesn't rely on this loop. A Map may lose entries while it is
    // being iterated.
    for (const [state, { startedAt }] of this.consents) {
      if (Date.now() - startedAt > CONSENT_PERIOD_MS) this.consents.delete(state);
    }
    const state = randomBytes(32).toString('base64url');
    this.consents.set(state, { service, account, startedAt: Date.now() });
    return state;
  }

  consent(state: string): Consent | undefined {
    const consent = this.consents.get(state);
    return consent && Date.now() - consent.startedAt <= CONSENT_PERIOD_MS ? consent : undefined;
  }

  /** Each question can only be answered once. */
  answerConsent(state: string, isGiven: boolean): void {
    const consent = this.consent(state);
    // Deleted whatever the answer is, so a refusal uses up the state too, and a second answer gets
    // the 404 below. It has to come after the lookup, which needs the entry.
    this.consents.delete(state);
    if (!consent) throw new Refused(404, say('This request has expired'));
    const { account, service } = consent;
    if (isGiven) {
      this.keep(account, service, { authType: 'oauth2', values: {}, profile: account.email });
    }
  }

  describe(account: Account, service: string): GatewayProvider {
    const { about, actions } = this.find(service);
    const connection = this.connectionOf(account, service);
    // Translated here with each call, since the actions themselves hold their names in English.
    const listed = Object.entries(actions).map(([id, { name }]) => ({ id, name: say(name) }));
    return {
      service,
      ...about,
      action_count: listed.length,
      actions: listed,
      connection: connection
        ? {
            id: `${service}-${account.id}`,
            configured: true,
            virtual: false,
            authType: connection.authType,
            connectionName: connection.name,
            profile: { displayName: connection.profile },
          }
        : null,
    };
  }

  private find(service: string): OfferedService {
    // hasOwn keeps out names that objects inherit, such as "constructor", which would otherwise be
    // found although no such service is offered.
    const found = Object.hasOwn(this.services, service) && this.services[service];
    if (!found) throw new Refused(404, say('There is no such connector'));
    return found;
  }

  private keep(
    account: Account,
    service: string,
    connection: Pick<Connection, 'authType' | 'values' | 'profile'>,
  ): void {
    const key = keyOf(account, service);
    // The spread comes first, so that owner and name are those set here. The notebook finds its
    // notes by this owner.
    this.connections.put(key, { ...connection, owner: account.id, name: 'default' });
  }
}

/**
 * Leaves room for one connection per account and service: account 7 and "notebook" give "7
 * notebook". The id is a number, so the first space ends it.
 */
function keyOf({ id }: Account, service: string): string {
  return `${id} ${service}`;
}

export function gatewayRoutes(gateway: Gateway): Routes<CloudRequests, Account> {
  return {
    'GET /api/v1/server/capabilities': () => ({
      features: {
        connector_gateway: { enabled: true, provider: 'standalone', reason: null },
        web_search: { enabled: false },
      },
    }),
    'GET /api/v1/connectors/providers': ({ caller, query }) =>
      listProviders(
        Object.keys(gateway.services).map((service) => gateway.describe(caller, service)),
        query,
      ),
    'GET /api/v1/connectors/providers/{service}': ({ caller, parameters }) => ({
      enabled: true,
      provider: gateway.describe(caller, parameters.service),
    }),
    'PUT /api/v1/connectors/connections/{service}': ({ caller, parameters, body }) => {
      // Object() turns missing or null values into an empty object, so that a service's check
      // meets absent fields, for which it has defaults.
      const values = Object(body.values) as Record<string, string>;
      gateway.connect(caller, parameters.service, requiredText(body, 'auth_type'), values);
      return {};
    },
    'DELETE /api/v1/connectors/connections/{service}': ({ caller, parameters }) => {
      gateway.disconnect(caller, parameters.service);
      return {};
    },
    'POST /api/v1/connectors/oauth/authorizations': ({ caller, body, request }) => {
      const service = requiredText(body, 'service');
      const state = gateway.askForConsent(caller, service);
      // The path begins with a slash, so only the origin of the request's address is kept. The
      // state is base64url and needs no escaping.
      const authorizationUrl = new URL(CONSENT_PATH + state, request.url).href;
      return { authorization: { service, authorizationUrl, state } };
    },
  };
}

function listProviders(
  all: GatewayProvider[],
  query: { page?: string; page_size?: string; q?: string },
): GatewayProviders {
  const wanted = (query.q ?? '').trim().toLowerCase();
  // The fields are joined by line breaks, so that a word can't match across the end of one and the
  // start of the next. Sorting is stable: connected services move to the front, and otherwise the
  // order stays. filter has made a new array, so "all" isn't reordered.
  const found = all
    .filter(({ service, displayName, description }) =>
      [service, displayName, description].join('\n').toLowerCase().includes(wanted),
    )
    .sort((one, other) => Number(Boolean(other.connection)) - Number(Boolean(one.connection)));
  // Missing, unreadable and zero values fall back to the default, and negative ones are raised to
  // 1. Page 3 of size 24 takes the items from 48 up to, but not including, 72; a page past the end
  // is empty.
  const page = Math.max(1, Number(query.page) || 1);
  const page_size = Math.max(1, Number(query.page_size) || DEFAULT_PAGE_SIZE);
  return {
    enabled: true,
    provider_count: all.length,
    filtered_count: found.length,
    connected_count: all.filter(({ connection }) => connection).length,
    page,
    page_size,
    total_pages: Math.max(1, Math.ceil(found.length / page_size)),
    providers: found.slice((page - 1) * page_size, page * page_size),
  };
}
