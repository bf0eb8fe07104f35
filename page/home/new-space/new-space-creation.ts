import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useHost } from '#page/foundation/host.tsx';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import {
  createSpaceFromFolderPicker,
  folderSpaceErrorMessage,
} from '#page/foundation/spaces/folder-space.ts';
import { isEmptyBlankSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { DEFAULT_SPACE_NAME } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/** The next attempt replaces the notice. */
const FAILURE = { id: 'new-space-failure' };

/**
 * Both resolve to whether the new Space is now open. Nothing opens or is reported any more once the
 * user has cancelled.
 */
interface NewSpaceCreation {
  createBlankSpace(cancelled: AbortSignal): Promise<boolean>;
  createSpaceFromFolder(cancelled: AbortSignal): Promise<boolean>;
}

/** `createdFrom` names the place that asked for it, and is stored with the Space. */
export function useNewSpaceCreation(createdFrom: string): NewSpaceCreation {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const host = useHost();

  function openWorkspace(): void {
    getPageTabStore().showWorkspaceStart();
    void navigate('/');
  }

  function createSpace(): Promise<string> {
    return getSpaceStore().createSpaceOnServer({
      name: DEFAULT_SPACE_NAME,
      sourceType: 'blank',
      setActive: false,
      metadata: { createdFrom, autoCreatedPlaceholder: true },
    });
  }

  return {
    async createBlankSpace(cancelled) {
      toast.dismiss(FAILURE.id);
      try {
        const spaceId = findUnusedSpace()?.id ?? (await answerInTime(createSpace()));
        // The next attempt opens it.
        if (cancelled.aborted) return false;
        // Another user has signed in since.
        if (!getSpaceStore().getSpaceById(spaceId)) return false;
        getSpaceStore().setActiveSpace(spaceId);
        openWorkspace();
        return true;
      } catch (error) {
        if (cancelled.aborted) return false;
        console.error('Failed to create Space:', error);
        toast.error(t('layout.spaces-create-failed'), FAILURE);
        return false;
      }
    },

    async createSpaceFromFolder(cancelled) {
      toast.dismiss(FAILURE.id);
      try {
        const spaceId = await createSpaceFromFolderPicker({ host, createdFrom, cancelled });
        if (!spaceId) return false;
        openWorkspace();
        return true;
      } catch (error) {
        if (cancelled.aborted) return false;
        console.warn('[useNewSpaceCreation] Failed to create folder Space:', error);
        toast.error(folderSpaceErrorMessage(error, t), FAILURE);
        return false;
      }
    },
  };
}

/** An unused Space is opened again rather than creating another one. */
function findUnusedSpace(): Space | undefined {
  const { getActiveSpace, getAllSpaces, projectsBySpaceId } = getSpaceStore();
  return (
    [getActiveSpace(), ...getAllSpaces()].find(
      (space) => space !== null && isEmptyBlankSpace(space, projectsBySpaceId),
    ) ?? undefined
  );
}
