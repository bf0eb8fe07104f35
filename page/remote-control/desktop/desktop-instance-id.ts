import { getHost } from '#page/foundation/host.tsx';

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
  const id = await ask(readCopy() || undefined);
  if (!id) throw new Error('The host returned an empty device id');
  try {
    localStorage.setItem(DESKTOP_INSTANCE_ID_KEY, id);
  } catch {
    // The copy is optional.
  }
  return id;
}

function readCopy(): string | null {
  try {
    return localStorage.getItem(DESKTOP_INSTANCE_ID_KEY);
  } catch {
    return null;
  }
}
