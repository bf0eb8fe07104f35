/** The cloud's requests for the services that agents can use once the user has connected them. */
export interface ConnectorGatewayRequests {
  'GET /api/v1/connectors/providers': {
    query: { page?: number; page_size?: number; q?: string };
    answer: GatewayProviders;
  };
  'GET /api/v1/connectors/providers/{service}': {
    answer: { enabled: boolean; provider?: GatewayProvider };
  };
  'PUT /api/v1/connectors/connections/{service}': {
    body: { auth_type: string; values: Record<string, string> };
    answer: object;
  };
  'DELETE /api/v1/connectors/connections/{service}': {
    body: { connection_name?: string } | undefined;
    answer: object;
  };
  'POST /api/v1/connectors/oauth/authorizations': {
    body: { service: string; connection_name?: string };
    answer: { authorization?: GatewayAuthorization };
  };
}

/** A service that agents can use once the user has connected it. */
export interface GatewayProvider {
  service: string;
  displayName?: string;
  description?: string;
  iconUrl?: string;
  homepageUrl?: string;
  recommended?: boolean;
  action_count?: number;
  actions?: GatewayAction[];
  /** The ways to connect. */
  auth?: GatewayAuthOption[];
  /** Only used if `auth` is missing. */
  authTypes?: string[];
  connection?: GatewayConnection | null;
}

export interface GatewayAction {
  id?: string;
  name?: string;
}

interface GatewayConnection {
  id?: string | number;
  configured?: boolean;
  /** It exists in name only. */
  virtual?: boolean;
  authType?: string;
  connectionName?: string;
  profile?: { displayName?: string };
}

export interface GatewayAuthOption {
  /** "api_key", "custom_credential", "oauth2", "no_auth", or one that is yet to come. */
  type: string;
  label?: string;
  placeholder?: string;
  description?: string;
  /** Asked for after the API key. */
  extraFields?: GatewayAuthField[];
  /** The whole form of a custom credential. */
  fields?: GatewayAuthField[];
  scopes?: string[];
}

export interface GatewayAuthField {
  key: string;
  label?: string;
  inputType?: string;
  required?: boolean;
  secret?: boolean;
  placeholder?: string;
  description?: string;
}

export interface GatewayAuthorization {
  service?: string;
  authorizationUrl?: string;
  state?: string;
}

/** Connected providers come first. */
export interface GatewayProviders {
  enabled: boolean;
  provider_count: number;
  filtered_count: number;
  connected_count: number;
  page: number;
  page_size: number;
  total_pages: number;
  providers: GatewayProvider[];
}
