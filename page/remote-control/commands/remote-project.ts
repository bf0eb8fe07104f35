/*
 * Brings the session and the Space that a remote command names into the stores of this page, and
 * shows the session unless the user is occupied. ensureRemoteProject() and switchProjectView()
 * both take over the records in the payload first, because these may already contain the session,
 * and create it only if the store still lacks it. Both then start to load its history without
 * waiting for it. While the user is occupied, switchProjectView() hands over to
 * ensureRemoteProject(), which leaves the view alone.
 */
import type { CloudProject, CloudSpace } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import type { RemoteCommand } from '#api/remote-control.ts';
import { isUserOccupied } from '#page/foundation/moving-on.ts';
import { toLocalSpace } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';

/** The session that the command is for; empty when it names none. */
export function commandProjectId(command: RemoteCommand): string {
  // An empty target falls through like a missing one: target '' with project_id 'p' gives 'p'.
  return command.target_project_id || command.project_id || '';
}

/** Makes sure that this page has the command's session, without showing it. Returns its id. */
export function ensureRemoteProject(command: RemoteCommand): string {
  const projectId = commandProjectId(command);
  if (!projectId) throw new Error('Remote command requires target_project_id');
  storeRecords(command);
  const project = getProjectStore().projects[projectId];
  const historyId = historyIdOf(command, projectId);
  if (!project) createProject(command, { name: 'Remote Project', historyId, setActive: false });
  else if (historyId && !project.chat) {
    // A session that already has a chat keeps its metadata. Only one without a chat gets the
    // history id and the mark that its history is still to come.
    const metadata = { historyId, remoteHistoryHydrationPending: true };
    getProjectStore().updateProject(projectId, { metadata });
  }
  void hydrate(projectId);
  return projectId;
}

/** Shows the session here, as the other device does. Whoever is writing here stays, and finds it in the list. */
export function switchProjectView(command: RemoteCommand): void {
  const projectId = commandProjectId(command);
  if (!projectId) throw new Error('switch_project_view requires target_project_id');
  if (isUserOccupied()) {
    ensureRemoteProject(command);
    return;
  }
  storeRecords(command, { isActive: true });
  if (!getProjectStore().projects[projectId]) {
    const historyId = historyIdOf(command, projectId);
    createProject(command, { name: 'New Project', historyId, setActive: true });
  }
  // Needed even though createProject() was told to activate, because a session that was already in
  // the store skips that branch.
  getProjectStore().setActiveProject(projectId);
  getPageTabStore().setActiveWorkspaceTab('project');
  void hydrate(projectId);
}

/** Takes over the Space and the session that came with the command. */
export function storeRecords({ payload = {} }: RemoteCommand, { isActive = false } = {}): void {
  const { space, project } = payload;
  // Checks only that there is an object; the casts below don't verify its fields. A Space or
  // session that is missing or malformed is passed over without an error.
  if (isRecord(space)) {
    const known = toLocalSpace(space as unknown as CloudSpace);
    getSpaceStore().upsertSpaces([known], isActive ? known.id : undefined);
  }
  if (isRecord(project)) {
    getProjectStore().upsertProjectsFromServer([project as unknown as CloudProject]);
  }
}

function createProject(
  command: RemoteCommand,
  { name, historyId, setActive }: { name: string; historyId?: string; setActive: boolean },
): void {
  const { payload = {}, space_id } = command;
  const id = commandProjectId(command);
  const known = getSpaceStore().getProjectMeta(id);
  const { createdAt, updatedAt, description, workdirMode } = known ?? {};
  // The sources rank differently by field. A name in the payload beats the known one, but a known
  // Space beats the one in the payload: known 's1' and sent 's2' gives 's1'. The hydration mark
  // stands after the spread, so it replaces an older mark.
  getProjectStore().createProject({
    id,
    historyId,
    setActive,
    createdAt,
    updatedAt,
    description,
    workdirMode,
    name: textOf(payload.project_name) ?? known?.name ?? name,
    spaceId: known?.spaceId ?? textOf(payload.space_id) ?? space_id ?? undefined,
    mode: known?.mode ?? 'single-agent',
    metadata: { ...known?.metadata, remoteHistoryHydrationPending: historyId !== undefined },
  });
}

function historyIdOf({ payload = {} }: RemoteCommand, projectId: string): string | undefined {
  const known = getSpaceStore().getProjectMeta(projectId)?.metadata?.historyId;
  return textOf(payload.remote_history_id) ?? textOf(payload.history_id) ?? textOf(known);
}

/** Fetches what was said before, if that is still missing. */
function hydrate(projectId: string): Promise<void> {
  // The session may be loading without being shown, as after ensureRemoteProject().
  const options = { requireActiveSelection: false };
  return getProjectStore().hydrateProjectFromCloudHistory(projectId, options);
}

/**
 * Returns undefined for empty strings and for other types, so that callers can go on to their next
 * source with ??. The number 0 counts as a value and becomes '0'.
 */
export function textOf(value: unknown): string | undefined {
  return (typeof value === 'string' || typeof value === 'number') && value !== ''
    ? String(value)
    : undefined;
}
