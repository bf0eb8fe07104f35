/*
 * Builds the timeline node of a file from an event or chat step, combining its operation with the
 * best path and name available. Data fields come before the semantic envelope, and base is spread
 * last, so its fields win.
 */
import { firstText, type JsonRecord } from '#page/foundation/json-value.ts';
import { isChatStep } from '../event-types.ts';
import type { ArtifactNode, NodeBase } from './node.ts';
import { fileNameIn, read, sanitizeRelativePath } from './text.ts';

type Operation = ArtifactNode['operation'];

const OPERATIONS = new Map<string, Operation>([
  ['create', 'created'],
  ['created', 'created'],
  ['write', 'created'],
  ['written', 'created'],
  ['generated', 'created'],
  ['update', 'updated'],
  ['updated', 'updated'],
  ['change', 'updated'],
  ['changed', 'updated'],
  ['modify', 'updated'],
  ['modified', 'updated'],
  ['delete', 'deleted'],
  ['deleted', 'deleted'],
  ['remove', 'deleted'],
  ['removed', 'deleted'],
]);

export function buildArtifact(
  base: NodeBase,
  data: JsonRecord,
  defaultOperation: Operation,
): ArtifactNode {
  const { semantic } = base;
  const operation = firstText(data.operation ?? data.action ?? data.artifactChange).toLowerCase();
  const ownPath = read(data, 'relative_path', 'relativePath');
  // The more general path keys are read for chat steps only; other events must give a relative
  // path.
  const givenPath =
    ownPath || (isChatStep(base) ? read(data, 'file_path', 'filePath', 'path') : '');
  const relativePath = sanitizeRelativePath(givenPath);
  // Taken from the path as given, so '../a.md' still yields the name 'a.md' when its relative path
  // is refused. That name then serves as the path.
  const name = fileNameIn(data.name) || fileNameIn(givenPath);
  const subjectId = semantic?.subject.type === 'artifact' ? semantic.subject.id : '';
  // An unlisted operation becomes 'unknown'; the default applies only when none is given.
  return {
    kind: 'artifact',
    operation: operation ? (OPERATIONS.get(operation) ?? 'unknown') : defaultOperation,
    artifactId: read(data, 'artifact_id', 'artifactId') || subjectId || undefined,
    path: relativePath || name,
    name: name || undefined,
    relativePath: relativePath || undefined,
    mimeType: read(data, 'mime_type', 'mimeType') || undefined,
    agentId: read(data, 'agent_id', 'agentId') || semantic?.actor?.id,
    taskId: read(data, 'process_task_id', 'task_id', 'taskId') || semantic?.correlation.task_id,
    stepId: read(data, 'step_id', 'stepId') || semantic?.correlation.step_id,
    ...base,
  };
}
