import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { useListedSpaces } from './listed-spaces.ts';
import { PlainList } from './plain-list.tsx';

/** The user's Spaces. */
export default function HomeScreen() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <PlainList
      title={t('layout.spaces')}
      emptyText={t('layout.spaces-hub-empty-title')}
      items={useListedSpaces().map((space) => ({
        id: space.id,
        name: spaceDisplayName(space.name, t),
      }))}
      onOpen={(spaceId) => {
        getSpaceStore().setActiveSpace(spaceId);
        void navigate('/');
      }}
    />
  );
}
