/*
 * Translates the queries of former pages and of `/settings` into ones for the home page; it
 * navigates nowhere itself and leaves that to its callers. Each translation works on a parsed copy
 * of the query, and parameters that no rule touches pass through. Where a value may have several
 * spellings, the lookups take the first text that isn't blank and try the address before the
 * navigation state. The dialog parameter written here is read back by `readLegacyWorkflow`, so
 * both must agree on its name and values.
 */
import { isSettingsSectionId } from '#page/foundation/settings-request.ts';

/** Former pages that are now views of the home page. */
export type OldPage =
  'history' | 'workspace-configuration' | 'workspace-bundle-install' | 'agent-plugin-import';

type NavigationState = Record<string, unknown> | null;

/** The query parameter that names the dialog for the home page to open. */
export const LEGACY_WORKFLOW_PARAM = 'legacyWorkflow';
type LegacyWorkflow = 'workspace-bundle' | 'agent-plugin';

/**
 * An old history address may lead to the settings or to the Spaces, while the other old pages
 * become views of the Spaces section.
 */
export function legacyRouteTarget(
  page: OldPage,
  { search, state }: { search: string; state: NavigationState },
  activeSpaceId: string | null,
): { pathname: '/home'; search: string } {
  const query = new URLSearchParams(search);
  if (page === 'history') {
    migrateLegacyHistoryQuery(query);
  } else {
    query.set('section', 'spaces');
    if (page === 'workspace-bundle-install') query.set(LEGACY_WORKFLOW_PARAM, 'workspace-bundle');
    if (page === 'agent-plugin-import') query.set(LEGACY_WORKFLOW_PARAM, 'agent-plugin');
    if (page === 'workspace-configuration') {
      // A Space named in the address wins over one in the state, and the active Space is the last
      // resort. With `space_id=a` in the query and `spaceId: 'b'` in the state, the result is `a`.
      const spaceId =
        firstQueryText(query, ['spaceId', 'space_id', 'target_space_id']) ??
        firstStateText(state, ['spaceId', 'space_id', 'targetSpaceId', 'target_space_id']) ??
        activeSpaceId;
      setOrDelete(query, 'spaceId', spaceId);
      // Without a Space there is nothing to show a tab of, so a `spaceTab` left over from the old
      // address is removed.
      setOrDelete(query, 'spaceTab', spaceId && 'workspace-profile');
    }
  }
  return { pathname: '/home', search: query.toString() };
}

const OLD_AGENT_SECTIONS = ['models', 'skills', 'sub-agents', 'memory'];
const OLD_BROWSER_SECTIONS = new Map([
  ['extension', 'browser-plugins'],
  ['cookies', 'cookies'],
]);

function migrateLegacyHistoryQuery(query: URLSearchParams): void {
  const oldTab = query.get('tab');
  // This has to come before the changes below: it reads the old `section` and `browserSection`,
  // which are then overwritten and deleted.
  const tab = settingsTabOf(oldTab, query);
  if (oldTab === 'browser') query.delete('browserSection');
  query.set('section', tab ? 'settings' : 'spaces');
  setOrDelete(query, 'tab', tab);
}

/**
 * Null means that the old tab has no counterpart in the settings, as with `projects`; the caller
 * then shows the Spaces.
 */
function settingsTabOf(oldTab: string | null, query: URLSearchParams): string | null {
  const section = query.get('section') ?? '';
  switch (oldTab) {
    case 'agents':
      return OLD_AGENT_SECTIONS.includes(section) ? section : 'models';
    case 'connectors':
    case 'mcp_tools':
      return 'connectors';
    case 'browser':
      return OLD_BROWSER_SECTIONS.get(query.get('browserSection') ?? '') ?? 'browser-connections';
    case 'channels':
    case 'settings':
      return oldTab;
    default:
      return null;
  }
}

/** Of "/settings", whose `section` was what is now the `tab` of the home page. */
export function settingsRouteQuery(search: string): string {
  const query = new URLSearchParams(search);
  const section = query.get('section');
  if (section !== 'spaces') {
    query.set('section', 'settings');
    // The old section moves to `tab`, so `section=memory` becomes `section=settings&tab=memory`.
    // An unknown section leaves a `tab` that is already there as it was.
    if (isSettingsSectionId(section) && section !== 'settings') query.set('tab', section);
  }
  return query.toString();
}

export function readLegacyWorkflow(query: URLSearchParams): LegacyWorkflow | null {
  const workflow = query.get(LEGACY_WORKFLOW_PARAM);
  // Any other text in the address counts as no dialog.
  return workflow === 'workspace-bundle' || workflow === 'agent-plugin' ? workflow : null;
}

/** The Space that a converted plugin is for. */
export function findTargetSpaceId(query: URLSearchParams, state: NavigationState): string | null {
  const names = ['target_space_id', 'targetSpaceId'];
  // The state may also use the plain names of a Space, which are not looked up in the query here.
  return firstQueryText(query, names) ?? firstStateText(state, [...names, 'space_id', 'spaceId']);
}

/** The bundle that an address asks to install, or the installation to go on with. */
export function findBundleInstall(query: URLSearchParams, state: NavigationState) {
  const proposal =
    firstQueryText(query, ['proposal']) ?? firstStateText(state, ['proposal', 'proposalId']);
  const handle = firstQueryText(query, ['handle']) ?? firstStateText(state, ['handle']);
  return {
    initialWorkspaceBundleHandle: handle ?? undefined,
    initialWorkspaceBundleProposalId: proposal ?? undefined,
  };
}

function nonBlankText(value: unknown): string | null {
  // The text is returned untrimmed; trimming serves just to detect blanks.
  return typeof value === 'string' && value.trim() ? value : null;
}

function firstStateText(state: NavigationState, keys: string[]): string | null {
  return firstText(keys.map((key) => state?.[key]));
}

function firstQueryText(query: URLSearchParams, keys: string[]): string | null {
  return firstText(keys.map((key) => query.get(key)));
}

function firstText(values: unknown[]): string | null {
  // The order of the keys is their priority, since the first usable value wins.
  return values.map(nonBlankText).find((text) => text !== null) ?? null;
}

function setOrDelete(query: URLSearchParams, name: string, value: string | null): void {
  if (value) query.set(name, value);
  else query.delete(name);
}
