import { literalPattern } from '#api/literal-pattern.ts';
import type { ChatStep } from '#api/run-stream.ts';
import { changeTexts } from './change-texts.ts';
import { hideSecrets, withoutSecretAnswers } from './secrets-in-shared-tasks.ts';

/** What its tools return is public anyway. That of others may come from files or from sites with a sign-in. */
const PUBLIC_TOOLKIT = 'Search Toolkit';
const LONGEST_INPUT = 200;

/**
 * Returns what anyone with the link may see of a task, without the texts of its files, which aren't shared,
 * and without secrets. `messages` are what the user has written in the whole session, and `folder` is that of the Space.
 */
export function toSharedSteps(
  steps: ChatStep[],
  { messages, folder }: { messages?: string[]; folder?: string | null } = {},
): ChatStep[] {
  const hideSaid = hideSecrets(steps, messages);
  const hideFolder = hidePlaces(steps, folder);
  return withoutSecretAnswers(steps)
    .map((step) => ({ ...step, data: changeTexts(step.data, hideSaid) }) as ChatStep)
    .flatMap(withoutFiles)
    .map((step) => changeTexts(step, hideFolder));
}

function withoutFiles(step: ChatStep): ChatStep[] {
  switch (step.step) {
    // The files and their addresses are for their owner.
    case 'artifact_uploaded':
    case 'terminal':
      return [];
    case 'activate_toolkit':
      return [{ ...step, data: { ...step.data, message: shownInput(step.data) } }];
    case 'deactivate_toolkit': {
      const isPublic = step.data.toolkit_name === PUBLIC_TOOLKIT;
      return isPublic ? [step] : [{ ...step, data: { ...step.data, message: '' } }];
    }
    case 'artifact_manifest': {
      const artifacts = step.data.artifacts?.map(({ asset_ref: _, ...artifact }) => artifact);
      return [{ ...step, data: { ...step.data, artifacts } }];
    }
    case 'ask': {
      const { display_arguments, target_resources, rule_matcher, ...data } = step.data;
      // The whole command or the changed lines of a file follow.
      const isApproval = data.interaction_type === 'approval';
      const question = isApproval ? data.question?.split('\n\n', 1)[0] : data.question;
      return [{ ...step, data: { ...data, question: question ?? '' } }];
    }
    default:
      return [step];
  }
}

/** A command may write a file line by line, and a connector gets all of its arguments. */
function shownInput({ method_name, message = '' }: { method_name: string; message?: string }) {
  if (/^\s*[[{]/.test(message)) return '';
  const [line = ''] = message.split('\n', 1);
  // What was typed into a page follows the name of the field.
  const shown = method_name === 'type' ? line.split(': ', 1)[0] : line;
  return shown?.slice(0, LONGEST_INPUT) ?? '';
}

/** Told from the addresses of a site by their first folder. */
const LOCAL_PATH =
  /(?<![\w.:~/-])(?:\/(?:home|Users|root|tmp|var|private|mnt|media|Volumes|opt|srv|data|work)|[A-Za-z]:)(?:[\\/]+[^\s\\/"'`<>()|:;,*?]+)+/g;

/**
 * Returns a function that makes the absolute paths in a text relative to the task's folder, or leaves only names.
 * The folder is that of the Space, if it has one; the steps tell others.
 */
export function hidePlaces(steps: ChatStep[], folder?: string | null): (text: string) => string {
  const told = steps.flatMap(filesOf).map(folderOf);
  // A whole disk leaves nothing to hide.
  const folders = new Set([folder ?? '', ...told].filter((one) => one.length > 3));
  const inFolders = [...folders].map(
    (folder) => new RegExp(`${literalPattern(folder)}([\\\\/]|(?![\\w-]))`, 'g'),
  );
  return (text) =>
    inFolders
      .reduce(
        (shown, pattern) => shown.replace(pattern, (_, separator) => (separator ? '' : '.')),
        text.replaceAll('file://', ''),
      )
      .replace(LOCAL_PATH, nameOnly);
}

function nameOnly(path: string): string {
  const [, root = '', ...names] = path.split(/[\\/]+/);
  // The first name there is the user's.
  if (/^(home|Users)$/.test(root)) names.shift();
  return names.length > 0 ? `…/${names.at(-1)}` : '…';
}

type PlacedFile = [path: string | undefined, relative: string | undefined];

function filesOf({ step, data }: ChatStep): PlacedFile[] {
  if (step === 'write_file') return [[data.file_path, data.relative_path]];
  if (step !== 'artifact_manifest') return [];
  return (data.artifacts ?? []).map(({ path, relativePath }) => [path, relativePath]);
}

function folderOf([path = '', relative = '']: PlacedFile): string {
  const isBelow = relative && path.replaceAll('\\', '/').endsWith(`/${relative}`);
  return isBelow ? path.slice(0, -relative.length - 1) : '';
}
