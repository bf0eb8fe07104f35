import type { ChatTask, TaskFileEntry } from '#page/run-engine/chat/index.ts';

/** The fields that identify a file. Folder listings have them too. */
export interface ListedFile extends Partial<Pick<TaskFileEntry, 'name' | 'path' | 'relativePath'>> {
  isFolder?: boolean;
  source?: string;
}

/** The task's lists of files, wherever they are kept. */
export type TaskWithFiles = Pick<
  ChatTask,
  'fileList' | 'taskAssigning' | 'taskInfo' | 'taskRunning' | 'messages'
>;

/** The backend's internal folders, such as "task_1700000000123-2". */
const TASK_FOLDER_PATTERN = /^task_(?:task_)?(?:\d{10,}(?:-\d+)?|[\da-f]{12,}(?:-[\da-f]{4,})*)$/i;

const FRAMEWORK_LOGS = 'zarno_logs';

function segmentsOf(path = ''): string[] {
  return path.split(/[\\/]/).filter(Boolean);
}

function isFrameworkLogEntry({ source, relativePath, path, name }: ListedFile): boolean {
  return (
    source === 'zarno_log' ||
    name === FRAMEWORK_LOGS ||
    segmentsOf(relativePath).includes(FRAMEWORK_LOGS) ||
    segmentsOf(path).includes(FRAMEWORK_LOGS)
  );
}

/** Only at the top: deeper down such a name is the user's own. */
function isTaskFolderEntry(entry: ListedFile): boolean {
  const lastOfPath = segmentsOf(entry.path).at(-1) ?? '';
  const name = entry.name || lastOfPath;
  if (!TASK_FOLDER_PATTERN.test(name)) return false;
  const [top = lastOfPath, ...below] = segmentsOf(entry.relativePath);
  return below.length === 0 && top === name;
}

export function isVisibleTaskFile(entry: ListedFile): boolean {
  return !entry.isFolder && !isFrameworkLogEntry(entry) && !isTaskFolderEntry(entry);
}

export function filterVisibleProjectFiles<Entry extends ListedFile>(entries: Entry[]): Entry[] {
  return entries.filter(isVisibleTaskFile);
}

/** Read after each step of each agent, so the thousands of holders without files cost nothing more. */
function taskFileLists(task: TaskWithFiles | null | undefined): TaskFileEntry[][] {
  if (!task) return [];
  const lists: TaskFileEntry[][] = [];
  const add = ({ fileList }: { fileList?: TaskFileEntry[] }) => {
    if (fileList?.length) lists.push(fileList);
  };
  add(task);
  for (const { tasks } of task.taskAssigning) tasks.forEach(add);
  task.taskInfo.forEach(add);
  task.taskRunning.forEach(add);
  task.messages.forEach(add);
  return lists;
}

function taskFileIdentity({ relativePath, path, name }: ListedFile): string {
  return relativePath?.trim() || path?.trim() || name?.trim() || '';
}

/** Keeps the first entry of each file. */
export function collectVisibleTaskFiles(task: TaskWithFiles | null | undefined): TaskFileEntry[] {
  const files = new Map<string, TaskFileEntry>();
  for (const entry of taskFileLists(task).flat()) {
    const identity = taskFileIdentity(entry);
    if (identity && !files.has(identity) && isVisibleTaskFile(entry)) files.set(identity, entry);
  }
  return [...files.values()];
}

/** Changes whenever anything changes that a file list shows. */
export function taskFilesSignature(task: TaskWithFiles | null | undefined): string {
  return JSON.stringify(
    taskFileLists(task).map((files) =>
      files.map((file) => [
        file.relativePath ?? '',
        file.path ?? '',
        file.name ?? '',
        file.size ?? null,
        file.modifiedAt ?? null,
        file.artifactChange ?? '',
      ]),
    ),
  );
}
