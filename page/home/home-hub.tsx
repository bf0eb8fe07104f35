/*
 * Holds what the panes of the home page share and renders the dialogs they open. A pane calls
 * useHomeHub and hands a record to one of the functions in `dialogs`; that sets a state in the
 * provider, the matching dialog appears, and closing it sets the state back to null. Because the
 * dialogs are mounted beside the panes rather than in them, they outlive the row or menu that
 * opened them. The list order and the last scroll position are kept here for the same reason.
 */
import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import { DeleteTriggerDialog, SessionDeletion } from '#page/automations/index.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { deleteTask, renameSession } from '#page/run-engine/control/index.ts';
import { DEFAULT_ORDER, type ListOrder } from './list-order.ts';
import { useNewSpaceCreation } from './new-space/new-space-creation.ts';
import { NewSpaceDialog } from './new-space/new-space-dialog.tsx';
import { RenameDialog } from './rename-dialog.tsx';
import { DeleteSpaceDialog, RenameSpaceDialog, type SpaceDialogs } from './space-actions.tsx';

/** Operations on sessions that the workspace provides to the home page. */
export interface SessionScreen {
  /** Shows the session in the workspace and loads the rest of it afterwards. */
  openSession(projectId: string): Promise<void>;
  /** Tells the user how it went. The Space is for a session that only the history knows. */
  deleteSession(projectId: string, spaceId?: string | null): Promise<void>;
}

interface HomeHub {
  sessionScreen: SessionScreen;
  /** Of all lists of the home page. */
  order: ListOrder;
  setOrder: (order: ListOrder) => void;
  dialogs: HubDialogs;
  /** The scroll position at which the user last left the list of Spaces. */
  lastPlace: { search: string; scrollTop: number };
}

/**
 * Doubles as the open state of the creation dialog: a value means open, null means closed.
 */
type SpaceOrigin = 'home_hub' | 'space_detail_sidebar';

/**
 * Each function only opens a dialog for the record it gets; nothing is renamed or deleted before
 * the user confirms there.
 */
interface HubDialogs extends SpaceDialogs {
  createSpace: (createdFrom: SpaceOrigin) => void;
  renameSession: (session: GroupedHistoryProject) => void;
  deleteSession: (session: GroupedHistoryProject) => void;
  deleteTask: (task: StoredHistory) => void;
  deleteAutomation: (automation: CloudTrigger) => void;
}

const HomeHubContext = createContext<HomeHub | null>(null);

/**
 * Throws outside the provider, so that callers get a hub that is never null and a misplaced
 * component fails at once.
 */
export function useHomeHub(): HomeHub {
  const hub = useContext(HomeHubContext);
  if (!hub) throw new Error('useHomeHub must be used within HomeHubProvider');
  return hub;
}

interface HomeHubProviderProps {
  sessionScreen: SessionScreen;
  /**
   * Gets the Space that was deleted, so that the page can move on if it was showing that one.
   */
  onSpaceDeleted: (space: Space) => void;
  children: ReactNode;
}

/** Provides what the panes of the home page share, and the dialogs that they open. */
export function HomeHubProvider({ sessionScreen, onSpaceDeleted, children }: HomeHubProviderProps) {
  const { t } = useTranslation();
  const [order, setOrder] = useState(DEFAULT_ORDER);
  // The setter isn't taken: the object stays the same for as long as the provider is mounted, and
  // writing to its fields renders nothing anew. A state that changed with each scroll would render
  // all users of the hub again.
  const [lastPlace] = useState(() => ({ search: '', scrollTop: 0 }));
  const [createdFrom, setCreatedFrom] = useState<SpaceOrigin | null>(null);
  const [renamedSpace, setRenamedSpace] = useState<Space | null>(null);
  const [deletedSpace, setDeletedSpace] = useState<Space | null>(null);
  // A session without a name passes an empty string to the dialog, while null here passes
  // undefined. The two must stay distinct, or an unnamed session would look like no session at
  // all.
  const [renamedSession, setRenamedSession] = useState<GroupedHistoryProject | null>(null);
  const [deletedSession, setDeletedSession] = useState<GroupedHistoryProject | null>(null);
  const [deletedTask, setDeletedTask] = useState<StoredHistory | null>(null);
  const [deletedAutomation, setDeletedAutomation] = useState<CloudTrigger | null>(null);
  // The hook runs on each render, also while the dialog is closed and there is no origin, hence
  // the fallback.
  const { createBlankSpace, createSpaceFromFolder } = useNewSpaceCreation(
    createdFrom ?? 'home_hub',
  );

  // The dependencies can be empty because React keeps state setters the same between renders. The
  // setters are passed on as they are, so calling renameSpace(space) is setRenamedSpace(space).
  const dialogs = useMemo<HubDialogs>(
    () => ({
      createSpace: setCreatedFrom,
      renameSpace: setRenamedSpace,
      deleteSpace: setDeletedSpace,
      renameSession: setRenamedSession,
      deleteSession: setDeletedSession,
      deleteTask: setDeletedTask,
      deleteAutomation: setDeletedAutomation,
    }),
    [],
  );
  // Without the memo, opening or closing a dialog would create a new context value and render
  // every user of the hub again. As it is, only a new order or a new `sessionScreen` does that.
  const hub = useMemo(
    () => ({ sessionScreen, order, setOrder, dialogs, lastPlace }),
    [sessionScreen, order, dialogs, lastPlace],
  );

  return (
    <HomeHubContext value={hub}>
      {children}
      <NewSpaceDialog
        open={createdFrom !== null}
        onOpenChange={(isOpen) => !isOpen && setCreatedFrom(null)}
        onStartFromScratch={createBlankSpace}
        onUseLocalFolder={createSpaceFromFolder}
      />
      <RenameSpaceDialog space={renamedSpace} onClose={() => setRenamedSpace(null)} />
      <DeleteSpaceDialog
        space={deletedSpace}
        onClose={() => setDeletedSpace(null)}
        onDeleted={onSpaceDeleted}
      />
      <RenameDialog
        currentName={renamedSession ? (renamedSession.project_name?.trim() ?? '') : undefined}
        title={t('layout.rename-project')}
        placeholder={t('layout.project-name')}
        rename={async (name) => {
          if (renamedSession) renameSession(renamedSession.project_id, name);
        }}
        onClose={() => setRenamedSession(null)}
      />
      <SessionDeletion
        projectId={deletedSession?.project_id ?? null}
        onConfirm={() => {
          if (!deletedSession) return;
          // Read before the dialog closes and the state becomes null. The Space's id goes along
          // for sessions that only the history knows.
          const { project_id, space_id } = deletedSession;
          void sessionScreen.deleteSession(project_id, space_id);
        }}
        onClose={() => setDeletedSession(null)}
      />
      <AlertDialog
        isOpen={deletedTask !== null}
        title={t('layout.delete-task')}
        message={t('layout.delete-task-confirmation')}
        confirmText={t('layout.delete')}
        onConfirm={() => deletedTask && void deleteTaskOrShowError(deletedTask)}
        onClose={() => setDeletedTask(null)}
      />
      <DeleteTriggerDialog trigger={deletedAutomation} onClose={() => setDeletedAutomation(null)} />
    </HomeHubContext>
  );
}

/**
 * Handles its own failure, since the dialog doesn't wait for the result: a rejection would
 * otherwise go unhandled. It isn't a component, so it uses `translate` instead of the hook.
 */
async function deleteTaskOrShowError(task: StoredHistory): Promise<void> {
  try {
    await deleteTask(task);
  } catch (error) {
    console.error('Failed to delete history task:', error);
    toast.error(translate('layout.delete-task-failed'));
  }
}
