import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { queryClient } from '#page/foundation/query-client.ts';
import { cloudPost, getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { openSignInPage } from '../open-sign-in-page.ts';
import { requireSuccess } from '../require-success.ts';
import type { BuiltInConnector } from './built-in-connectors.ts';
import { configEntriesQuery, saveEnvAndConfig } from './config-entries.ts';

const SIGN_IN_PERIOD_MS = 10 * 60_000;
const PENDING_KEY = 'quelix:pending-connector-sign-ins';

interface SignIn {
  connector: BuiltInConnector;
  email: string | null;
  startedAt: number;
}

/** By the name that the service's page returns with. This page may be reloaded before that. */
const pendingSignIns = {
  read: (): Record<string, SignIn> => JSON.parse(sessionStorage.getItem(PENDING_KEY) ?? '{}'),
  keep: (all: Record<string, SignIn>) => sessionStorage.setItem(PENDING_KEY, JSON.stringify(all)),
};
let isListening = false;

/** The user signs in on a page of the service, which returns to the application by a link. */
export async function signInToBuiltInConnector(connector: BuiltInConnector): Promise<void> {
  const provider = connector.key.toLowerCase();
  const { email } = getAuthStore();
  const signIn = { connector, email, startedAt: Date.now() };
  pendingSignIns.keep({ ...pendingSignIns.read(), [provider]: signIn });
  listenForSignIns();
  const path = at('/api/v1/oauth/{provider}/login', { provider });
  await openSignInPage(getCloudBaseUrl() + path);
}

/** From then on, until the page closes. */
export function listenForSignIns(): void {
  if (isListening) return;
  isListening = true;
  getHost().desktopIpc?.on('oauth-authorized', (_, authorization) => void finish(authorization));
}

/**
 * Any web page can open such a link, and could connect a stranger's account with it. So a link is accepted
 * only once, shortly after a sign-in was started here, and only for the user who started it.
 */
async function finish({ provider, code }: { provider: string; code: string }): Promise<void> {
  const name = provider.toLowerCase();
  const { [name]: signIn, ...others } = pendingSignIns.read();
  pendingSignIns.keep(others);
  const isAwaited =
    signIn &&
    signIn.email === getAuthStore().email &&
    Date.now() - signIn.startedAt <= SIGN_IN_PERIOD_MS;
  if (!isAwaited) return;
  const { connector } = signIn;
  try {
    const isStored = await storeTokens(connector, code);
    const text = translate('connectors.installed-toast', { name: connector.name });
    if (isStored) toast.success(text);
  } catch (error) {
    console.error(`${provider} authorization failed: ${(error as Error).message}`);
    tellFailure(error, reasonOf(error, translate('connectors.install-failed')));
  }
  const { queryKey } = configEntriesQuery(getAuthStore().email);
  await queryClient.invalidateQueries({ queryKey });
}

/** Returns false if this page has nothing to store: for other services the cloud keeps the tokens. */
async function storeTokens({ key, env_vars }: BuiltInConnector, code: string): Promise<boolean> {
  const provider = key.toLowerCase();
  const send = beginSaving();
  const path = at('/api/v1/oauth/{provider}/token', { provider });
  const { access_token, refresh_token, expires_in } = requireSuccess(
    await cloudPost(path, { code }),
  );
  if (provider !== 'slack' && provider !== 'linkedin') return false;
  if (!access_token) throw new Error(translate('connectors.install-failed'));
  if (provider === 'slack') {
    const [name] = env_vars;
    if (name) await saveEnvAndConfig(key, name, access_token, send);
    return name !== undefined;
  }
  await send(() => localPost('/linkedin/save-token', { access_token, refresh_token, expires_in }));
  await saveEnvAndConfig(key, 'LINKEDIN_ACCESS_TOKEN', access_token, send);
  if (refresh_token) await saveEnvAndConfig(key, 'LINKEDIN_REFRESH_TOKEN', refresh_token, send);
  return true;
}
