import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useShallow } from 'zustand/shallow';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { PlainList } from './plain-list.tsx';

/** The user's Spaces. */
export default function HomeScreen() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const spaces = useSpaceStore(
    useShallow((state) => state.getAllSpaces().filter(({ status }) => status !== 'archived')),
  );
  return (
    <PlainList
      title={t('layout.spaces')}
      emptyText={t('layout.spaces-hub-empty-title')}
      items={spaces.map((space) => ({ id: space.id, name: spaceDisplayName(space.name, t) }))}
      onOpen={(spaceId) => {
        getSpaceStore().setActiveSpace(spaceId);
        void navigate('/');
      }}
    />
  );
}
