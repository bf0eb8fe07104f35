import type { CatalogRevision } from '#api/workspace-bundles.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import {
  clearInstallSeed,
  type InstallSeed,
  readInstallSeed,
  writeInstallSeed,
} from './install-records.ts';
import { newPrefixedId } from './install-requests.ts';

/**
 * Makes the Space that a bundle is installed in, or finds the one that an earlier attempt made. What fails
 * leaves none behind.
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
    // Before the Space: whatever happens next, it can be found again.
    writeInstallSeed(actor, coordinate, made);
  } catch {
    throw new Error(translate('layout.workspace-bundle-save-intent-failed'));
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
  const { email, user_id: userId } = getAuthStore();
  const space = getSpaceStore().getSpaceById(spaceId);
  if (space && (await scratchSpaceWorkspace({ email, userId, space }))) return;
  await undo(actor, handle, spaceId);
  throw new Error(translate('layout.workspace-bundle-create-folder-failed'));
}

/** Deletes the Space of an installation that the user has given up, unless it is in use already. */
export async function discardSpace(spaceId: string): Promise<void> {
  if (getSpaceStore().activeSpaceId === spaceId) return;
  try {
    const sessions = await proxyFetchSpaceProjects(spaceId);
    if (sessions.length === 0) await getSpaceStore().deleteSpaceOnServer(spaceId);
  } catch (error) {
    console.warn(`The Space ${spaceId} of a cancelled installation is still there:`, error);
  }
}

/** A Space that can't be deleted now is found again by the next attempt. */
async function undo(actor: string, handle: string, spaceId: string): Promise<void> {
  await getSpaceStore()
    .deleteSpaceOnServer(spaceId)
    .then(
      () => clearInstallSeed(actor, handle),
      () => {},
    );
}
