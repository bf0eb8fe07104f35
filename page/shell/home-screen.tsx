import { useTranslation } from 'react-i18next';
import { useNavigate, useSearchParams } from 'react-router';
import { isSettingsSectionId, type SettingsSectionId } from '#page/foundation/settings-request.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { SidebarGroup, SidebarPanel } from '#page/kit/components/sidebar.tsx';
import { SidebarLayout } from '#page/kit/components/sidebar-layout.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';
import {
  prefetchSettingsSection,
  SettingsContentFrame,
  SettingsHeaderProvider,
  SettingsSectionHeader,
  settingsNavigation,
} from '#page/settings/index.ts';
import { useListedSpaces } from './listed-spaces.ts';
import { PlainList } from './plain-list.tsx';

export default function HomeScreen() {
  const [query] = useSearchParams();
  if ((query.get('section') ?? 'spaces') === 'spaces') return <SpaceList />;
  const tab = query.get('tab');
  return <SettingsScreen section={isSettingsSectionId(tab) ? tab : 'settings'} />;
}

/** The user's Spaces. */
function SpaceList() {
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

function SettingsScreen({ section }: { section: SettingsSectionId }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isSidebarHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  const isCollection = section === 'skills' || section === 'connectors';
  return (
    <SidebarLayout
      sidebarHidden={isSidebarHidden}
      sidebar={
        <SidebarPanel ariaLabel={t('layout.settings')}>
          {settingsNavigation().map(({ scope, labelKey, items }) => (
            <SidebarGroup key={scope} label={t(labelKey)} className="mb-4">
              {items.map(({ id, labelKey: key, icon: Icon }) => (
                <SidebarNavItem
                  key={id}
                  active={id === section}
                  ariaCurrentPage={id === section}
                  leading={<Icon aria-hidden className="size-icon-md shrink-0" />}
                  label={t(key)}
                  onClick={() =>
                    void navigate(`/home?section=settings&tab=${id}`, { replace: true })
                  }
                  onPointerEnter={() => prefetchSettingsSection(id)}
                  onFocus={() => prefetchSettingsSection(id)}
                />
              ))}
            </SidebarGroup>
          ))}
        </SidebarPanel>
      }
    >
      <SettingsHeaderProvider activeSection={section}>
        {!isCollection && <SettingsSectionHeader activeSection={section} />}
        <SettingsContentFrame
          activeSection={section}
          layout={isCollection ? 'collection' : 'content'}
        />
      </SettingsHeaderProvider>
    </SidebarLayout>
  );
}
