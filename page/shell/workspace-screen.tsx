/*
 * Lists the sessions of the active Space by id and name, as the Space store holds them.
 */
import { useTranslation } from 'react-i18next';
import { useShallow } from 'zustand/shallow';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { PlainList } from './plain-list.tsx';

/** The sessions of the active Space. */
export default function WorkspaceScreen() {
  const { t } = useTranslation();
  // `[]` is a new array on each call; without the shallow comparison the store would see a change
  // every time.
  const sessions = useSpaceStore(
    useShallow((state) =>
      state.activeSpaceId ? state.getProjectsForSpace(state.activeSpaceId) : [],
    ),
  );
  return (
    <PlainList
      title={t('layout.sessions')}
      emptyText={t('layout.sessions-create-task-hint')}
      items={sessions.map(({ id, name }) => ({ id, name }))}
    />
  );
}
