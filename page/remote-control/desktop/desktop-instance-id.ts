import { getHost } from '#page/foundation/host.tsx';
import { keepText, readKeptText } from '#page/foundation/kept-text.ts';

/** Older installations have their id only here. */
const DESKTOP_INSTANCE_ID_KEY = 'quelix_desktop_instance_id';

let resolving: Promise<string> | undefined;

/** Returns the id by which the cloud identifies this installation; empty where there is no host. */
export async function resolveDesktopInstanceId(): Promise<string> {
  const ask = getHost().desktopApi?.getDesktopInstanceId;
  if (!ask) return '';
  resolving ??= resolve(ask).catch((error) => {
    resolving = undefined;
    throw error;
  });
  return resolving;
}

async function resolve(ask: (legacyId?: string) => Promise<string>): Promise<string> {
  const id = await ask(readKeptText(DESKTOP_INSTANCE_ID_KEY) || undefined);
  if (!id) throw new Error('The host returned an empty device id');
  keepText(DESKTOP_INSTANCE_ID_KEY, id);
  return id;
}
