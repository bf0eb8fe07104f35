import { getProjects } from './neighbours.ts';

/** The agents name a session after its task. */
export function renameProject(projectId: string | undefined, name: string): void {
  const title = name.trim();
  if (projectId && title) getProjects().updateProject(projectId, { name: title });
}
