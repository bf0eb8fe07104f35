import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';
import { cloudBaseUrl, cloudPost } from '#page/foundation/requests/cloud.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { openSignInPage } from '../open-sign-in-page.ts';
import { requireSuccess } from '../require-success.ts';
import type { BuiltInConnector } from './built-in-connectors.ts';
import { configEntriesQuery, saveEnvAndConfig } from './config-entries.ts';

const SIGN_IN_PERIOD_MS = 10 * 60_000;

interface SignIn {
  connector: BuiltInConnector;
  sessionNumber: number;
  startedAt: number;
}

/** By the name that the service's page returns with. */
const started = new Map<string, SignIn>();
let isListening = false;

/** The user signs in on a page of the service, which returns to the application by a link. */
export async function signInToBuiltInConnector(connector: BuiltInConnector): Promise<void> {
  const provider = connector.key.toLowerCase();
  const { sessionNumber } = getAuthStore();
  started.set(provider, { connector, sessionNumber, startedAt: Date.now() });
  if (!isListening) {
    isListening = true;
    getHost().desktopIpc?.on('oauth-authorized', (_, authorization) => void finish(authorization));
  }
  const path = at('/api/v1/oauth/{provider}/login', { provider });
  await openSignInPage(cloudBaseUrl() + path);
}

/**
 * Any web page can open such a link, and could connect a stranger's account with it. So a link is accepted
 * only once, shortly after a sign-in was started here, and only for the user who started it.
 */
async function finish({ provider, code }: { provider: string; code: string }): Promise<void> {
  const name = provider.toLowerCase();
  const signIn = started.get(name);
  started.delete(name);
  const isAwaited =
    signIn &&
    signIn.sessionNumber === getAuthStore().sessionNumber &&
    Date.now() - signIn.startedAt <= SIGN_IN_PERIOD_MS;
  if (!isAwaited) return;
  const { connector } = signIn;
  try {
    const isSameUser = () => getAuthStore().sessionNumber === signIn.sessionNumber;
    const isStored = await storeTokens(connector, code, isSameUser);
    const text = translate('connectors.installed-toast', { name: connector.name });
    if (isStored) toast.success(text);
  } catch (error) {
    console.error(`${provider} authorization failed: ${(error as Error).message}`);
    toast.error(reasonOf(error, translate('connectors.install-failed')));
  }
  const { queryKey } = configEntriesQuery(getAuthStore().email);
  await queryClient.invalidateQueries({ queryKey });
}

/** Returns false if this page has nothing to store: for other services the cloud keeps the tokens. */
async function storeTokens(
  { key, env_vars }: BuiltInConnector,
  code: string,
  isSameUser: () => boolean,
): Promise<boolean> {
  const provider = key.toLowerCase();
  const path = at('/api/v1/oauth/{provider}/token', { provider });
  const { access_token, refresh_token, expires_in } = requireSuccess(
    await cloudPost(path, { code }),
  );
  if (!isSameUser() || (provider !== 'slack' && provider !== 'linkedin')) return false;
  if (!access_token) throw new Error(translate('connectors.install-failed'));
  if (provider === 'slack') {
    const [name] = env_vars;
    if (name) await saveEnvAndConfig(key, name, access_token);
    return name !== undefined;
  }
  await localPost('/linkedin/save-token', { access_token, refresh_token, expires_in });
  await saveEnvAndConfig(key, 'LINKEDIN_ACCESS_TOKEN', access_token);
  if (refresh_token) await saveEnvAndConfig(key, 'LINKEDIN_REFRESH_TOKEN', refresh_token);
  return true;
}
