/*
 * Replaces placeholder names of sessions with the name in their history or, if that is a
 * placeholder too, with the words of the last prompt.
 */
import type { CloudProject, GroupedHistoryProject } from '#api/cloud.ts';
import { readRequest } from '../trigger-context.ts';
import { isPlaceholderProjectName } from './space-names.ts';

const DISPLAY_NAME_MAX = 80;

/** Names sessions that have no name of their own after their history. */
export function applyHistoryDisplayNames(
  projects: CloudProject[],
  history: GroupedHistoryProject[],
): CloudProject[] {
  const histories = new Map(history.map((one) => [one.project_id, one]));
  return projects.map((project) => {
    if (!isPlaceholderProjectName(project.name, project.id)) return project;
    const known = histories.get(project.id);
    const name = known && historyDisplayNameFor(known);
    // A session without history, or with a blank prompt, keeps its placeholder and stays the same
    // object.
    if (!name) return project;
    return { ...project, name, metadata: { ...project.metadata, historyDisplayName: name } };
  });
}

function historyDisplayNameFor(history: GroupedHistoryProject): string | undefined {
  const { project_id, project_name, last_prompt } = history;
  const hasName = !isPlaceholderProjectName(project_name, project_id);
  const name = (hasName ? project_name : readRequest(last_prompt ?? '').words)?.trim() ?? '';
  // A name of 80 characters stays whole; one of 81 is cut to 77 plus three dots, which makes 80
  // again.
  return name.length > DISPLAY_NAME_MAX ? `${name.slice(0, DISPLAY_NAME_MAX - 3)}...` : name;
}
