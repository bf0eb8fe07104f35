/*
 * Holds the state of one typed Git command and takes it through preview and run. The text is a
 * JSON array of arguments, parsed anew for each request. A request id ties a preview to the runs
 * that follow it; an edit or a successful run drops it. Failures of both requests end as a console
 * warning and a toast, so callers needn't catch them.
 */
import { useRef, useState } from 'react';
import type { GitOperationPreview, GitOperationResult } from '#api/git.ts';
import type { User } from '#api/user.ts';
import { actorIdOf } from '#page/foundation/account/current-user.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import {
  previewSpaceGitOperation,
  runSpaceGitOperation,
} from '#page/foundation/spaces/space-git.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

export const EXAMPLE_COMMAND = '["status", "--short"]';

interface Options {
  spaceId: string;
  user: User;
  /** Of the history on screen: the command is refused when the repository has changed since. */
  repoStateDigest: string;
  /**
   * Called after a successful run, not after a failed one.
   */
  onDone: () => void;
}

/** The Git command that the user is writing: the backend says what it would do before it runs. */
export function useGitCommand({ spaceId, user, repoStateDigest, onDone }: Options) {
  const [text, setText] = useState(EXAMPLE_COMMAND);
  const [preview, setPreview] = useState<GitOperationPreview | null>(null);
  const [output, setOutput] = useState('');
  const [busy, setBusy] = useState(false);
  /** Belongs to one command, from its preview until it has run. A failed run can be repeated. */
  const operationRequestId = useRef<string>(undefined);

  function edit(changed: string): void {
    setText(changed);
    setPreview(null);
    // An answer still on its way for the old text finds another id here and is dropped.
    operationRequestId.current = undefined;
  }

  async function showPreview(): Promise<void> {
    const requestId = uniqueIdOnce();
    const isEdited = () => operationRequestId.current !== requestId;
    setBusy(true);
    try {
      // Parsing stands inside the `try`, so text such as `status`, which isn't JSON, ends in the
      // `catch` and no request is sent.
      const operation = { operationRequestId: requestId, argv: parseArguments(text) };
      const answer = await previewSpaceGitOperation(spaceId, user, operation);
      // The command has been edited since, so this preview isn't about it.
      if (isEdited()) return;
      setPreview(answer);
      setOutput('');
    } catch (error) {
      console.warn('[WorkspaceVersionHistory] Git preview failed:', error);
      if (isEdited()) return;
      setPreview(null);
      toast.error(translate('layout.workspace-git-preview-failed'));
    } finally {
      setBusy(false);
    }
  }

  // An edit clears the preview, so what can run is the text that was last previewed.
  const isRunnable = preview !== null && preview.effect !== 'deny';
  async function run(): Promise<void> {
    if (!isRunnable) return;
    const requestId = uniqueIdOnce();
    setBusy(true);
    try {
      // The digests tell the backend which repository state and which action the user saw. The
      // second is null when the preview asked for no confirmation.
      const result = await runSpaceGitOperation(spaceId, user, {
        operationRequestId: requestId,
        argv: parseArguments(text),
        expectedRepoStateDigest: repoStateDigest,
        confirmedActionDigest: preview.requires_confirmation ? preview.action_digest : null,
        actorId: actorIdOf(user),
      });
      setOutput(describeResult(result));
      // An edit during the run has already dropped this id. A preview or id that stands here by
      // then belongs to the newer text and must stay.
      if (operationRequestId.current === requestId) {
        setPreview(null);
        operationRequestId.current = undefined;
      }
      onDone();
    } catch (error) {
      console.warn('[WorkspaceVersionHistory] Git execution failed:', error);
      toast.error(translate('layout.workspace-git-execute-failed'));
    } finally {
      setBusy(false);
    }
  }

  function uniqueIdOnce(): string {
    // Makes an id only when there is none: the preview creates it, and the run and its repeats
    // reuse it.
    operationRequestId.current ??= uniqueId();
    return operationRequestId.current;
  }
  return { text, edit, preview, output, busy, isRunnable, showPreview, run };
}

function parseArguments(text: string): string[] {
  const argv: unknown = JSON.parse(text);
  const isText = (one: unknown) => typeof one === 'string';
  // `[]` and `["status", 3]` are valid JSON but are refused here, as is an object such as `{"0":
  // "status"}`.
  if (!Array.isArray(argv) || argv.length === 0 || !argv.every(isText)) {
    throw new Error('argv must be a non-empty JSON string array');
  }
  return argv;
}

function describeResult(result: GitOperationResult): string {
  const lines = [
    result.stdout,
    result.stderr,
    result.publish_scan &&
      translate('layout.workspace-git-publish-checked', {
        number: formatNumber(result.publish_scan.outgoing_object_count),
      }),
    result.stdout_truncated && translate('layout.workspace-git-output-cut'),
    result.stderr_truncated && translate('layout.workspace-git-errors-cut'),
  ];
  // Empty texts and notes that don't apply are falsy and drop out. A command that prints nothing
  // still gets a text, because the dialog shows no panel for an empty output.
  return lines.filter(Boolean).join('\n') || translate('chat.completed');
}
