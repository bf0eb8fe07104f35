import type { NewProject, NewSpace, ProjectChange, SpaceChange } from '#api/cloud.ts';
import { uniqueId } from '../ids.ts';
import { cloudDelete, cloudGet, cloudPatch, cloudPost } from '../requests/cloud.ts';
import { at } from '../requests/paths.ts';
import { isList, listOf, requireAccepted } from '../requests/service-response.ts';
import { newestSessionName } from './session-names.ts';
import { type Space, toLocalSpace } from './space-records.ts';

export async function proxyFetchSpaces(): Promise<Space[]> {
  return records(await cloudGet('/api/v1/spaces')).map(toLocalSpace);
}

/** Returns the Space for sessions from before there were Spaces, and creates it if necessary. */
export async function proxyEnsureLegacySpace(): Promise<Space> {
  return toLocalSpace(record(await cloudPost('/api/v1/spaces/legacy', {})));
}

export async function proxyCreateSpace(space: NewSpace): Promise<Space> {
  // With an id, a repeated request doesn't create a second one.
  const id = space.id ?? `space_${uniqueId().replaceAll('-', '')}`;
  return toLocalSpace(record(await cloudPost('/api/v1/spaces', { ...space, id })));
}

export async function proxyUpdateSpace(spaceId: string, change: SpaceChange): Promise<Space> {
  const path = at('/api/v1/spaces/{spaceId}', { spaceId });
  return toLocalSpace(record(await cloudPatch(path, change)));
}

export async function proxyDeleteSpace(spaceId: string): Promise<void> {
  requireAccepted(await cloudDelete(at('/api/v1/spaces/{spaceId}', { spaceId })));
}

export async function proxyFetchSpaceProjects(spaceId: string) {
  const projects = records(await cloudGet(at('/api/v1/spaces/{spaceId}/projects', { spaceId })));
  return projects.map((one) => ({ ...one, name: newestSessionName(one.id, one.name) }));
}

export async function proxyCreateSpaceProject(spaceId: string, project: NewProject) {
  requireAccepted(await cloudPost(at('/api/v1/spaces/{spaceId}/projects', { spaceId }), project));
}

/** Returns the changed record, or as much of it as the service sends. */
export async function proxyUpdateSpaceProject(
  spaceId: string,
  projectId: string,
  change: ProjectChange,
) {
  const path = at('/api/v1/spaces/{spaceId}/projects/{projectId}', { spaceId, projectId });
  return requireAccepted(await cloudPatch(path, change));
}

/** Files that runs keep apart from the Space until they are applied or discarded. */
export function proxyFetchSpaceProjectOverlays(spaceId: string, projectId: string, runId?: string) {
  const path = at('/api/v1/spaces/{spaceId}/projects/{projectId}/overlays', { spaceId, projectId });
  return cloudGet(path, { run_id: runId || undefined });
}

/** Refusals look like ordinary answers, and must not be stored. */
function record<Answer extends { id: string }>(answer: Answer): Answer {
  if (typeof answer?.id === 'string' && answer.id) return answer;
  throw new Error(textOf(answer) ?? 'The cloud service sent no record');
}

function records<Answer extends { id: string }>(answer: Answer[]): Answer[] {
  if (isList(answer)) return listOf<Answer>(answer).map(record);
  throw new Error(textOf(answer) ?? 'The cloud service sent no list');
}

function textOf(answer: unknown): string | undefined {
  const { text } = (answer ?? {}) as { text?: unknown };
  return typeof text === 'string' && text ? text : undefined;
}
