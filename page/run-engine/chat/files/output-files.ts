/*
 * When a task has given its final answer and its agents have not finalized a list of files, this
 * looks for them in two places: first among the recorded changes, then in the text of the answer.
 * What it finds enters the transcript as a live step, and the task is shown again.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { type RecordedTask, showTask } from '../task/recorded-tasks.ts';
import { extractAnswerFiles } from './answer-files.ts';
import { fetchTaskArtifactChanges } from './changed-files.ts';

/** Looks up the files of a task that has ended, unless its agents have listed them. */
export async function findOutputFiles(recorded: RecordedTask): Promise<void> {
  const { taskId, projectId, transcript } = recorded;
  const { artifactManifestFinalized, messages } = transcript.task;
  const answer = messages.findLast(({ step }) => step === 'end');
  if (artifactManifestFinalized || !answer) return;
  let found = await fetchTaskArtifactChanges(taskId, projectId);
  if (!found) {
    // A backend address that can't be resolved doesn't end the search: the answer is still read,
    // with an empty address.
    const backendUrl = await resolveLocalBaseUrl().catch(() => '');
    const { email } = getAuthStore();
    const files = extractAnswerFiles(answer.content, projectId, email, backendUrl);
    if (files.length === 0) return;
    found = { files };
  }
  transcript.takeLive('files:found', found);
  showTask(recorded);
}
