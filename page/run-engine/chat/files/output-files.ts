import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { resolveLocalBaseUrl } from '#page/foundation/requests/connection.ts';
import { type RecordedTask, showTask } from '../task/recorded-tasks.ts';
import type { FoundFiles } from '../transcript/folds/run-turns.ts';
import { extractAnswerFiles } from './answer-files.ts';
import { fetchTaskArtifactChanges } from './changed-files.ts';

/** Looks up the files of a task that has ended, unless its agents have listed them. */
export async function findOutputFiles(recorded: RecordedTask): Promise<void> {
  const { taskId, projectId, transcript } = recorded;
  const { artifactManifestFinalized, messages } = transcript.task;
  const answer = messages.findLast(({ step }) => step === 'end');
  if (artifactManifestFinalized || !answer) return;
  const changes = await fetchTaskArtifactChanges(taskId, projectId);
  const found: FoundFiles = changes.canonical
    ? {
        files: changes.files,
        scanStatus: changes.scanStatus ?? 'complete',
        truncated: changes.truncated,
      }
    : {
        files: extractAnswerFiles(
          answer.content,
          projectId,
          getAuthStore().email,
          await resolveLocalBaseUrl().catch(() => ''),
        ),
      };
  if (found.files.length === 0 && !changes.canonical) return;
  transcript.takeLive('files:found', found);
  showTask(recorded);
}
