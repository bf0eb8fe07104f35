import type { CatalogRevision } from '#api/workspace-bundles.ts';
import { toHex } from '#page/foundation/digests.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { TranslatedError, translate } from '#page/foundation/texts/translation.ts';
import {
  clearInstallSeed,
  type InstallSeed,
  readInstallSeed,
  writeInstallSeed,
} from './install-records.ts';

/**
 * Creates the Space that a bundle is installed in, or finds the one that an earlier attempt created. A failed
 * attempt deletes its Space.
 */
export async function prepareSpace(
  actor: string,
  { coordinate, manifest }: CatalogRevision,
): Promise<InstallSeed> {
  const known = readInstallSeed(actor, coordinate);
  // The user may have deleted it since.
  if (known) await getSpaceStore().hydrateFromServer();
  const seed = known && getSpaceStore().getSpaceById(known.spaceId) ? known : null;
  if (seed) {
    await provideFolder(actor, coordinate, seed.spaceId);
    return seed;
  }

  const made: InstallSeed = {
    proposalId: newPrefixedId('bundleinstall'),
    requestId: newPrefixedId('bundlerequest'),
    spaceId: newPrefixedId('space'),
  };
  try {
    // Stored before the Space is created, so that the next attempt can find it.
    writeInstallSeed(actor, coordinate, made);
  } catch {
    throw new TranslatedError(() => translate('layout.workspace-bundle-save-intent-failed'));
  }
  try {
    await getSpaceStore().createSpaceOnServer({
      id: made.spaceId,
      name: manifest.metadata.name || translate('layout.workspace-bundle-imported-workspace'),
      sourceType: 'blank',
      setActive: false,
      metadata: {
        createdFrom: 'workspace_bundle_install',
        autoCreatedPlaceholder: false,
        bundleRevision: coordinate,
        bundleInstallProposalId: made.proposalId,
        bundleInstallRequestId: made.requestId,
      },
    });
  } catch (error) {
    // The Space may exist if only the answer was lost.
    await undo(actor, coordinate, made.spaceId);
    throw error;
  }
  await provideFolder(actor, coordinate, made.spaceId);
  return made;
}

async function provideFolder(actor: string, handle: string, spaceId: string): Promise<void> {
  if (await scratchSpaceWorkspace(spaceId)) return;
  await undo(actor, handle, spaceId);
  throw new TranslatedError(() => translate('layout.workspace-bundle-create-folder-failed'));
}

/** Deletes the Space of a cancelled installation, unless it is in use. */
export async function discardSpace(spaceId: string): Promise<void> {
  if (getSpaceStore().activeSpaceId === spaceId) return;
  try {
    const sessions = await proxyFetchSpaceProjects(spaceId);
    if (sessions.length === 0) await getSpaceStore().deleteSpaceOnServer(spaceId);
  } catch (error) {
    console.warn(`The Space ${spaceId} of a cancelled installation is still there:`, error);
  }
}

/** If the Space can't be deleted now, the next attempt uses it. */
async function undo(actor: string, handle: string, spaceId: string): Promise<void> {
  await getSpaceStore()
    .deleteSpaceOnServer(spaceId)
    .then(
      () => clearInstallSeed(actor, handle),
      () => {},
    );
}

/** Returns the prefix, "_" and 32 random hexadecimal digits. */
function newPrefixedId(prefix: string): string {
  return `${prefix}_${toHex(crypto.getRandomValues(new Uint8Array(16)))}`;
}
