import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { localDelete, localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving, type Send } from '#page/foundation/requests/saving.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { BuiltInConnector } from './built-in-connectors.ts';
import {
  configEntriesOf,
  deleteConfigEntry,
  saveConfigEntry,
  saveEnvAndConfig,
} from './config-entries.ts';
import { signInToBuiltInConnector } from './sign-in.ts';

const AUTHORIZATION_POLL_MS = 1500;
const AUTHORIZATION_LIMIT_MS = 5 * 60_000;

/** The backend keeps sign-ins for these itself. */
const BACKEND_TOOLS: Record<string, string> = {
  'Google Calendar': 'google_calendar',
  Notion: 'notion',
  LinkedIn: 'linkedin',
};

/**
 * Sets a connector up with the user's values. Resolves to false if the user still has to sign in on a page
 * of the service, which completes the setup.
 */
export async function installBuiltInConnector(
  connector: BuiltInConnector,
  values: Record<string, string> = {},
  signal?: AbortSignal,
): Promise<boolean> {
  const { key, env_vars } = connector;
  const send = beginSaving();
  /** The backend keeps the real value itself, so this one is not for the agents' environment. */
  const markInstalled = (config_name: string, config_value: string) =>
    saveConfigEntry({ config_group: key, config_name, config_value }, send);

  for (const [name, value] of Object.entries(values)) {
    await saveEnvAndConfig(key, name, value, send);
  }
  if (key === 'Notion') {
    const { success, error, toolkit_name } = await installTool(send, 'notion');
    if (!success) throw new Error(error || translate('connectors.notion-install-failed'));
    await markInstalled('MCP_REMOTE_CONFIG_DIR', toolkit_name || 'NotionMCPToolkit');
    return true;
  }
  if (key === 'Google Calendar') {
    await installGoogleCalendar(send, signal);
    await markInstalled('GOOGLE_REFRESH_TOKEN', 'exists');
    return true;
  }
  if (env_vars.length > 0 && key !== 'LinkedIn') return true;
  await send(() => signInToBuiltInConnector(connector));
  return false;
}

/** Some open a page on which the user signs in. */
function installTool(send: Send, tool: string) {
  return send(() => localPost(at('/install/tool/{tool}', { tool })), AUTHORIZATION_LIMIT_MS);
}

/** The backend opens Google's sign-in page and reports when the user has signed in. */
async function installGoogleCalendar(send: Send, signal?: AbortSignal): Promise<void> {
  const deadline = Date.now() + AUTHORIZATION_LIMIT_MS;
  const failure = translate('connectors.google-calendar-install-failed');
  let { success, status, error } = await installTool(send, 'google_calendar');
  while (!success) {
    if (status !== 'authorizing') throw new Error(error || failure);
    if (Date.now() > deadline) throw new Error(translate('connectors.authorization-pending'));
    await new Promise((resolve) => setTimeout(resolve, AUTHORIZATION_POLL_MS));
    signal?.throwIfAborted();
    const answer = await localGet(at('/oauth/status/{tool}', { tool: 'google_calendar' })).catch(
      () => null,
    );
    if (answer?.status === 'success') {
      ({ success, error } = await installTool(send, 'google_calendar'));
      if (!success) throw new Error(error || failure);
    } else if (answer?.status === 'failed' || answer?.status === 'cancelled') {
      throw new Error(answer.error || failure);
    }
  }
}

/** Removes as much as possible even if a step fails, and then throws the first failure. */
export async function uninstallBuiltInConnector({ key }: BuiltInConnector): Promise<void> {
  const { email, checkAgentTool } = getAuthStore();
  const send = beginSaving();
  const failures: Error[] = [];
  const attempt = (action: () => Promise<unknown>) =>
    action().then(
      () => true,
      (error: Error) => {
        failures.push(error);
        return false;
      },
    );

  for (const entry of await configEntriesOf(key)) {
    const isDeleted = await attempt(() => deleteConfigEntry(entry, send));
    if (!isDeleted || !email) continue;
    await attempt(async () => getHost().desktopApi?.envRemove(email, entry.config_name));
  }
  const tool = BACKEND_TOOLS[key];
  if (tool) {
    await attempt(() => send(() => localDelete(at('/uninstall/tool/{tool}', { tool }))));
  }
  if (failures[0]) throw failures[0];
  checkAgentTool(key);
}
