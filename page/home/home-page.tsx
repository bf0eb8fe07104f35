/*
 * Turns the address into one view and renders the sidebar and the content for it. useHomeView
 * reads the query, replaces an unused Space by the hub and remembers the settings section; Sidebar
 * and Content then each choose their part by the same view. Their callbacks don't set a state but
 * navigate, and the changed address comes back as the next view. The hub, skills and connectors
 * providers wrap both sides, so that what they share survives a change of pane.
 */
import { useEffect, useRef, useState } from 'react';
import { useSearchParams } from 'react-router';
import { ConnectorListSidebar, ConnectorsNavigationProvider } from '#page/connectors/index.ts';
import { settingsRequestStore, useSettingsRequest } from '#page/foundation/settings-request.ts';
import { isEmptyBlankSpace, isListedSpace } from '#page/foundation/spaces/listed-spaces.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { SidebarLayout } from '#page/kit/components/sidebar-layout.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import {
  SettingsContentFrame,
  SettingsHeaderProvider,
  SettingsSectionHeader,
} from '#page/settings/index.ts';
import { loadSkillsProvider, SkillDetailPage, SkillListSidebar } from '#page/skills/index.ts';
import { collectionPath, type HomeView, readHomeView } from './address/home-view.ts';
import { useHomeNavigation } from './address/use-home-navigation.ts';
import { HomeHubProvider, type SessionScreen } from './home-hub.tsx';
import { HomeSidebar } from './home-sidebar.tsx';
import { HubPane } from './hub/hub-pane.tsx';
import { ContentPanes, SidebarPanes, usePaneTransition } from './panes.tsx';
import { SpaceDetailPage } from './space/space-detail-page.tsx';
import { SpaceDetailSidebar } from './space/space-detail-sidebar.tsx';

/**
 * Created once, outside the component: a component created during rendering would be a new type
 * each time, and React would remount the whole page below it.
 */
const SkillsProvider = shownWhenLoaded(loadSkillsProvider);

/** The user's Spaces, and the settings. */
export default function HomePage({ sessionScreen }: { sessionScreen: SessionScreen }) {
  const view = useHomeView();
  // Shared by the sidebar and the content, which change panes together.
  const transition = usePaneTransition(view.pane);
  const isSidebarHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  return (
    <HomeHubProvider sessionScreen={sessionScreen} onSpaceDeleted={useNextSpace(view)}>
      <SkillsProvider active={view.section === 'skills'}>
        <ConnectorsNavigationProvider>
          <SidebarLayout
            sidebarHidden={isSidebarHidden}
            sidebar={
              <SidebarPanes pane={view.pane} transition={transition}>
                <Sidebar view={view} />
              </SidebarPanes>
            }
          >
            <ContentPanes pane={view.pane} transition={transition}>
              <Content view={view} />
            </ContentPanes>
          </SidebarLayout>
        </ConnectorsNavigationProvider>
      </SkillsProvider>
    </HomeHubProvider>
  );
}

const HUB: HomeView = { pane: 'home', section: 'spaces' };

/**
 * Returns the view to show, which differs from the one in the address only for an unused Space.
 * Empty alone isn't enough for that: the Space must also not be in the middle of being set up, nor
 * have been seen with content during this visit.
 */
function useHomeView(): HomeView {
  const [query] = useSearchParams();
  const remembered = useSettingsRequest((request) => request.activeSection);
  const { showHub } = useHomeNavigation();
  const asked = readHomeView(query, remembered);
  const spaceId = asked.pane === 'detail' ? asked.spaceId : null;
  // The user may set up a new Space before using it.
  const isSetUp = asked.pane === 'detail' && asked.spaceTab === 'workspace-profile';
  /** Undefined while its sessions aren't known. */
  const isEmpty = useSpaceStore(({ spaces, projectsBySpaceId }) => {
    const space = spaces[spaceId ?? ''];
    // Both the Space and its sessions must have been loaded. Until then the result is undefined,
    // which counts as neither empty nor used, so a reload at a Space's address doesn't jump to the
    // hub too early.
    const isKnown = space && projectsBySpaceId[space.id];
    return isKnown ? isEmptyBlankSpace(space, projectsBySpaceId) : undefined;
  });
  // Whoever is there when its last session is deleted stays there.
  const [usedId, setUsedId] = useState<string | null>(null);
  // Set during rendering, which React allows as long as the condition turns false afterwards.
  // Example: Space 'a' has one session, so usedId becomes 'a'; when that session is deleted,
  // isEmpty turns true, but isUnused stays false and the user remains there.
  if (isEmpty === false && usedId !== spaceId) setUsedId(spaceId);
  const isUnused = isEmpty === true && !isSetUp && usedId !== spaceId;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the function changes with each address.
  useEffect(() => {
    // An unused Space has nothing to show.
    if (isUnused) showHub();
  }, [isUnused]);
  // Spaces are left out, so that the last settings section stays remembered while the user looks
  // at them. When the address names no known section, this writes back the value that was
  // remembered anyway.
  useEffect(() => {
    if (asked.section !== 'spaces') {
      settingsRequestStore.getState().setActiveSection(asked.section);
    }
  }, [asked.section]);

  // The hub is shown in this same render; the effect above corrects the address only afterwards.
  return isUnused ? HUB : asked;
}

/** Returns a function that moves on to another Space if the deleted one is shown. */
function useNextSpace(view: HomeView): (deleted: { id: string }) => void {
  const { showSpace, showHub } = useHomeNavigation();
  const showNext = (deletedId: string) => {
    // Nothing to do if the user is looking at something else, such as another Space or the hub.
    if (view.pane !== 'detail' || view.spaceId !== deletedId) return;
    // Read when the deletion has finished, not when the page was rendered, so the choice rests on
    // the current Spaces.
    const { getActiveSpace, getAllSpaces, projectsBySpaceId } = getSpaceStore();
    // The active Space comes first, then the others in the store's order; the first one that is
    // listed wins. The null check is for when no Space is active.
    const next = [getActiveSpace(), ...getAllSpaces()].find(
      (space) => space !== null && isListedSpace(space, projectsBySpaceId),
    );
    // Keeps the tab: whoever was on 'tasks' sees the tasks of the next Space.
    if (next) showSpace(next.id, view.spaceTab);
    else showHub();
  };
  // The user may go elsewhere before the cloud has answered.
  const latest = useRef(showNext);
  // Has no dependencies on purpose: it runs after each render, so the ref holds the function that
  // knows the current view.
  useEffect(() => {
    latest.current = showNext;
  });
  // Looks up the ref only when called. A deletion that began several renders ago therefore still
  // compares with the view shown now.
  return ({ id }) => latest.current(id);
}

function Sidebar({ view }: { view: HomeView }) {
  const [query] = useSearchParams();
  const { showHub, showSettings, showSpace, leaveDetail, replace } = useHomeNavigation();
  switch (view.pane) {
    case 'detail':
      return (
        <SpaceDetailSidebar
          selectedSpaceId={view.spaceId}
          onBack={leaveDetail}
          onSelectSpace={(spaceId) => showSpace(spaceId, view.spaceTab)}
        />
      );
    // The path given to leaveDetail is used only if the detail wasn't opened from another page;
    // without a third argument, collectionPath drops `skillId` and so leads to the plain list.
    case 'skill-detail':
      return (
        <SkillListSidebar
          selectedSkillId={view.skillId}
          onBack={() => leaveDetail(collectionPath(query, 'skills'))}
          onSelectSkill={(skillId) => void replace(collectionPath(query, 'skills', { skillId }))}
        />
      );
    case 'connector-detail': {
      // collectionPath removes all connector parameters before it sets new ones. Adding therefore
      // starts with no connector marked, and selecting a connector ends the adding.
      const adding = { connectorView: 'add', connectorAdd: 'browse' };
      return (
        <ConnectorListSidebar
          selectedConnectorId={view.connectorId}
          onBack={() => leaveDetail(collectionPath(query, 'connectors'))}
          onAddConnector={() => void replace(collectionPath(query, 'connectors', adding))}
          onSelectConnector={(connectorId) =>
            void replace(collectionPath(query, 'connectors', { connectorId }))
          }
        />
      );
    }
    default:
      return (
        <HomeSidebar
          activeSection={view.section}
          onShowSpaces={showHub}
          onShowSettings={showSettings}
        />
      );
  }
}

/**
 * Like the sidebar, but 'home' and 'connector-detail' share the last branch: a connector's detail
 * is told apart by the address, not by a prop.
 */
function Content({ view }: { view: HomeView }) {
  const [query] = useSearchParams();
  const { showSpace, showHub, replace } = useHomeNavigation();
  if (view.pane === 'detail') {
    const { spaceId, spaceTab } = view;
    // The key remounts the page for another Space, so no state of the previous one carries over,
    // whereas a change of tab keeps it. `onBack` leads to the hub here, unlike the sidebar's,
    // which returns to where the detail was opened.
    return (
      <SpaceDetailPage
        key={spaceId}
        spaceId={spaceId}
        activeTab={spaceTab}
        onTabChange={(tab) => showSpace(spaceId, tab)}
        onBack={showHub}
      />
    );
  }
  if (view.pane === 'skill-detail') {
    return (
      <SkillDetailPage
        skillId={view.skillId}
        onNavigateHome={showHub}
        onNavigateToSkills={() => void replace(collectionPath(query, 'skills'))}
      />
    );
  }
  const { section } = view;
  if (section === 'spaces') return <HubPane />;
  // These two sections get the 'collection' layout and no common section header.
  const isCollection = section === 'skills' || section === 'connectors';
  return (
    <SettingsHeaderProvider activeSection={section}>
      {!isCollection && <SettingsSectionHeader activeSection={section} />}
      <SettingsContentFrame
        activeSection={section}
        layout={isCollection ? 'collection' : 'content'}
      />
    </SettingsHeaderProvider>
  );
}
