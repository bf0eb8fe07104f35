import { asRecord, type JsonRecord } from '#page/foundation/json-value.ts';
import { keepText } from '#page/foundation/kept-text.ts';
import { parseBundleCoordinate } from './bundle-coordinate.ts';

/** An installation that was started, so that the next attempt uses the same Space. */
export interface InstallSeed {
  proposalId: string;
  requestId: string;
  spaceId: string;
}

/** The installation that was open when the dialog was closed. */
interface ActiveInstall {
  /** Empty while the bundle was only looked at. */
  proposalId: string;
  handle: string;
}

const seedKey = (actor: string, handle: string) =>
  `quelix:workspace-bundle-install-seed:v1:${actor}:${handle}`;
const activeKey = (actor: string) => `quelix:workspace-bundle-active-install:v1:${actor}`;

function read(key: string): JsonRecord {
  try {
    return asRecord(JSON.parse(localStorage.getItem(key) ?? ''));
  } catch {
    return {};
  }
}

export function readInstallSeed(actor: string, handle: string): InstallSeed | null {
  const { proposalId, requestId, spaceId } = read(seedKey(actor, handle));
  const isWhole =
    /^bundleinstall_[a-f0-9]{32}$/.test(String(proposalId)) &&
    /^bundlerequest_[a-f0-9]{32}$/.test(String(requestId)) &&
    typeof spaceId === 'string' &&
    spaceId !== '';
  return isWhole ? ({ proposalId, requestId, spaceId } as InstallSeed) : null;
}

/** Throws if the browser stores nothing. */
export function writeInstallSeed(actor: string, handle: string, seed: InstallSeed): void {
  localStorage.setItem(seedKey(actor, handle), JSON.stringify(seed));
}

export function clearInstallSeed(actor: string, handle: string): void {
  localStorage.removeItem(seedKey(actor, handle));
}

export function readActiveInstall(actor: string): ActiveInstall | null {
  const { proposalId, handle } = actor ? read(activeKey(actor)) : {};
  const isWhole =
    typeof proposalId === 'string' && typeof handle === 'string' && parseBundleCoordinate(handle);
  return isWhole ? { proposalId, handle } : null;
}

/** Null forgets it. */
export function writeActiveInstall(actor: string, active: ActiveInstall | null): void {
  if (!actor) return;
  if (active) keepText(activeKey(actor), JSON.stringify(active));
  else localStorage.removeItem(activeKey(actor));
}
