import { isSettingsSectionId, type SettingsSectionId } from '#page/foundation/settings-request.ts';
import { SPACE_TAB_IDS, type SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';

/** What the home page shows. The address contains all of it, so that a reload restores it. */
export type HomeView =
  | { pane: 'home'; section: 'spaces' }
  | { pane: 'home'; section: SettingsSectionId }
  | { pane: 'detail'; section: 'spaces'; spaceId: string; spaceTab: SpaceTabId }
  | { pane: 'skill-detail'; section: 'skills'; skillId: string }
  | ConnectorView;

interface ConnectorView {
  pane: 'connector-detail';
  section: 'connectors';
  /** The one that is marked in the list. */
  connectorId: string | null;
}

export type HomePane = HomeView['pane'];

/** `remembered` is the section that the user last looked at. */
export function readHomeView(query: URLSearchParams, remembered: SettingsSectionId): HomeView {
  const asked = query.get('section') ?? 'spaces';
  if (asked === 'spaces') {
    const spaceId = query.get('spaceId');
    if (!spaceId) return { pane: 'home', section: 'spaces' };
    return { pane: 'detail', section: 'spaces', spaceId, spaceTab: readSpaceTab(query) };
  }

  const section = [query.get('tab'), asked].find(isSettingsSectionId) ?? remembered;
  const skillId = query.get('skillId');
  if (section === 'skills' && skillId) return { pane: 'skill-detail', section, skillId };
  if (section === 'connectors') {
    const connectorId = query.get('connectorId');
    const isAdding = query.get('connectorView') === 'add';
    if (connectorId || isAdding) {
      const target = isAdding ? query.get('connectorTarget') : null;
      return { pane: 'connector-detail', section, connectorId: connectorId || target };
    }
  }
  return { pane: 'home', section };
}

function readSpaceTab(query: URLSearchParams): SpaceTabId {
  const asked = query.get('spaceTab');
  return SPACE_TAB_IDS.find((id) => id === asked) ?? 'projects';
}

const OF_CONNECTOR = ['connectorId', 'connectorView', 'connectorAdd', 'connectorTarget'];

/** The address of a settings section that lists things. Keeps the address's other parameters. */
export function collectionPath(
  query: URLSearchParams,
  tab: 'skills' | 'connectors',
  detail: Record<string, string> = {},
): string {
  const changed = new URLSearchParams(query);
  for (const name of tab === 'skills' ? ['skillId'] : OF_CONNECTOR) changed.delete(name);
  for (const [name, value] of Object.entries({ section: 'settings', tab, ...detail })) {
    changed.set(name, value);
  }
  return `/home?${changed}`;
}
