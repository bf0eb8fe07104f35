/*
 * Carries out a Space command from another device by calling the cloud, once it is certain that
 * this page knows both the Space and the session. Missing ids raise a plain Error, while a Space
 * or session that isn't loaded raises a CommandError with its own code. Only after these checks
 * does request() choose the address and the body by the command's type.
 */
import type { RemoteCommand } from '#api/remote-control.ts';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { CommandError } from './command-error.ts';
import { commandProjectId, textOf } from './remote-project.ts';

/** Acts on the files that the runs of a session keep apart from its Space. */
export async function executeSpaceCommand(
  command: RemoteCommand,
): Promise<Record<string, unknown> | undefined> {
  const { type, payload = {}, space_id } = command;
  // The payload goes before the command's own field, and null ends up as '', which the check below
  // refuses.
  const spaceId = textOf(payload.space_id) ?? space_id ?? '';
  const projectId = textOf(payload.project_id) ?? commandProjectId(command);
  if (!spaceId || !projectId) throw new Error(`${type} requires space_id and project_id`);
  if (!getSpaceStore().getSpaceById(spaceId)) {
    throw new CommandError('BRIDGE_SPACE_NOT_READY', 'Desktop Space is not loaded locally');
  }
  // Refuses a session of another Space as well as one without any metadata, for which undefined is
  // compared with the id.
  if (getSpaceStore().getProjectMeta(projectId)?.spaceId !== spaceId) {
    const message = 'Desktop Project is not loaded in this Space';
    throw new CommandError('BRIDGE_SPACE_PROJECT_NOT_READY', message);
  }
  return (await request(command, { spaceId, projectId })) as Record<string, unknown>;
}

function request(
  { type, payload = {} }: RemoteCommand,
  place: { spaceId: string; projectId: string },
): Promise<object> {
  const run_id = textOf(payload.run_id);
  // Anything but a list leaves paths undefined, whereas an empty list stays an empty list. Entries
  // become strings: [1, 'a'] gives ['1', 'a'].
  const paths = Array.isArray(payload.paths) ? payload.paths.map(String) : undefined;
  switch (type) {
    case 'space_overlay_list':
      return cloudGet(at('/api/v1/spaces/{spaceId}/projects/{projectId}/overlays', place), {
        run_id,
      });
    case 'space_apply_project_run':
      return cloudPost(at('/api/v1/spaces/{spaceId}/projects/{projectId}/apply', place), {
        run_id,
        paths,
        force_resolutions: payload.force_resolutions,
      });
    case 'space_discard_project_overlays':
      return cloudPost(at('/api/v1/spaces/{spaceId}/projects/{projectId}/discard', place), {
        run_id,
        paths,
      });
    case 'space_refresh_project':
      return cloudPost(at('/api/v1/spaces/{spaceId}/projects/{projectId}/refresh', place), {
        force: Boolean(payload.force),
      });
    default:
      throw new Error(`Unsupported Space command: ${type}`);
  }
}
