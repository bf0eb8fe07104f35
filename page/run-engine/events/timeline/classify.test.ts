/*
 * Checks which timeline node, if any, a single event produces. Each happening becomes a journal
 * event, is normalized and then classified, so the expectations cover this whole path and not just
 * toTimelineNode. The large table goes through messages, notices, questions, plans, activities and
 * files, both as journal events and as mirrored chat steps. A second table checks which versions
 * of the semantic envelope are accepted.
 */
import { expect, test } from 'vitest';
import { type Happening, journalOf, mirrored } from '#page/testing/journal.ts';
import { normalizeRunEvent } from '../run-event.ts';
import { toTimelineNode } from './classify.ts';

const nodeOf = (happening: Happening) => {
  // One happening gives one event, the first of run 'r'. The generated task id 'r-1:task:0' in the
  // table relies on that.
  const [event] = journalOf('r', [happening]);
  return toTimelineNode(normalizeRunEvent(event));
};
const event = (event_type: string, payload = {}): Happening => ({ event_type, payload });

// Null means that the event is not shown. Otherwise only the listed fields are compared, and one
// listed as undefined must have no value. Ids show the finer rules: of the review handoff ids ' a
// ', 'a', 1, '' and one of 129 characters, a single 'a' remains, as they are trimmed, made unique
// and limited in length, and numbers are dropped. The selected option ids, however, turn the
// number 2 into '2' and lose only the blank one.
test.each<[Happening, object | null]>([
  // Messages
  [event('assistant.final', { content: ' ' }), null],
  [event('assistant.final', { content: 'Done.' }), { role: 'assistant', purpose: 'final' }],
  [event('message.delta', { delta: '' }), { content: '', status: 'streaming' }],
  [event('message.delta', { delta: { text: 'Do' } }), { content: 'Do' }],
  [
    event('message.created', { message: { role: 'user', content: 'Hi' } }),
    { role: 'user', content: 'Hi', purpose: 'query' },
  ],
  [
    event('user.message', { review_handoff_ids: [' a ', 'a', 1, '', 'x'.repeat(129)] }),
    { reviewHandoffIds: ['a'] },
  ],
  [
    event('user.message', { display_attachments: [{ name: 'a.md', file_path: '/a.md' }, {}] }),
    { attachments: [{ fileName: 'a.md' }] },
  ],
  [mirrored('end', {}), { kind: 'run_status', status: 'completed' }],
  [mirrored('end', { result: 'Done' }), { kind: 'message', content: 'Done', purpose: 'final' }],
  [mirrored('wait_confirm', { question: 'Hi' }), { role: 'user', content: 'Hi' }],
  [
    mirrored('human_reply', { reply: 'Yes', interaction_id: 'i' }),
    { content: 'Yes', interactionId: 'i', interactionResponse: true },
  ],

  // Notices and receipts
  [mirrored('context_too_long', {}), { severity: 'warning', content: 'Context too long' }],
  [event('workspace.writer.acquired'), null],
  [event('workspace.writer.acquired', { waited: true }), { title: 'Space available' }],
  [
    event('workspace.writer.queued', { queue_position: 2 }),
    { content: expect.stringMatching(/available\. Queue position: 2\.$/) },
  ],
  [
    event('workspace.writer.queued', { queue_position: 0 }),
    { content: expect.not.stringContaining('position') },
  ],
  [event('model.invocation.started'), null],
  [mirrored('artifact_manifest', { artifacts: [] }), null],

  // Questions
  [
    mirrored('ask', { request: { question: 'Which?' } }),
    { kind: 'interaction', prompt: 'Which?', interactionType: 'question', status: 'requested' },
  ],
  [
    event('approval.decided', { decision: { option_id: 'a', selected_ids: ['a', 2, ' '] } }),
    { interactionType: 'approval', status: 'responded', responseOptionIds: ['a', '2'] },
  ],
  [event('interaction.canceled', { interaction_id: 'i' }), { status: 'cancelled' }],
  [event('approval.expired', { approval_id: 'i' }), { status: 'expired' }],

  // Plans and steps
  [
    mirrored('to_sub_tasks', {
      summary_task: 'Report | Compares apps',
      sub_tasks: ['<task>Research</task>', { id: 's2', content: 'Write', status: 'done' }],
    }),
    {
      title: 'Report',
      summary: 'Compares apps',
      tasks: [
        { id: 'r-1:task:0', title: 'Research', status: 'pending' },
        { id: 's2', title: 'Write', status: 'completed' },
      ],
    },
  ],
  [event('step.updated', { step: { step_id: 'a', status: 'running' } }), { title: 'Task step' }],
  [event('step.started', { step: { step_id: 'a' } }), { kind: 'unknown' }],
  [event('step.completed', {}), { summary: 'Unsupported event: step.completed' }],

  // Activities
  [
    event('tool.completed', { tool: { name: 'run-remote-sub-agent' }, subagent_type: 'a/b' }),
    {
      status: 'completed',
      phase: 'completed',
      subagentInvocation: true,
      subagentStatus: 'completed',
      agentProvider: 'gemini_agents',
      subagentType: undefined,
    },
  ],
  [
    mirrored('activate_toolkit', {
      toolkit_name: 'Human Toolkit',
      method_name: 'ask human via gui',
      message: 'Which?',
    }),
    { title: 'Human Toolkit', input: undefined, phase: 'started' },
  ],
  [
    mirrored('deactivate_toolkit', { toolkit_name: 'Search', method_name: 'google', message: '3' }),
    { title: 'Search.google', output: '3', status: 'completed' },
  ],

  // Files
  [event('file.written', { relative_path: './out/a.md' }), { path: 'out/a.md', name: 'a.md' }],
  [event('file.written', { relative_path: '../a.md' }), { path: 'a.md', relativePath: undefined }],
  [
    mirrored('write_file', { file_path: 'C:\\notes\\a.md' }),
    { path: 'a.md', operation: 'created' },
  ],
  [event('artifact.deleted', { name: 'a.md' }), { path: 'a.md', operation: 'deleted' }],
])('%o is shown as %o', (happening, expected) => {
  const node = nodeOf(happening);
  // Null needs its own assertion, because toMatchObject expects an object to compare with.
  if (expected) expect(node).toMatchObject(expected);
  else expect(node).toBeNull();
});

// A step needs version 2, which may also be written as a string, while version 1 is enough for a
// tool call. Version 3 is refused even for a tool call.
test.each([
  ['2', 'step', true],
  [1, 'step', false],
  [1, 'tool_call', true],
  [3, 'tool_call', false],
])('an envelope of version %o may tell of a %s: %s', (version, kind, isKnown) => {
  // The envelope is the same in all rows except for its kind, so the outcome depends on kind and
  // version alone.
  const semantic = {
    kind,
    subject: { type: 'tool_call', id: 'c1' },
    lifecycle: { phase: 'started', status: 'running' },
    completeness: { state: 'complete' },
  };
  // The display version stays at 1, so a refusal can only be due to the semantic one.
  const versions = { semantic_schema_version: version, display_schema_version: 1 };
  // The envelope's phase 'started' differs from the 'requested' of the event type on purpose: the
  // node's phase reveals which of the two was used.
  const node = nodeOf(event('tool.requested', { ...versions, semantic }));
  // The payload has no call id of its own, so 'c1' can come only from the envelope's subject. A
  // refused envelope doesn't cost the event its node; it is then built from the event type,
  // without semantic data.
  expect(node).toMatchObject(
    isKnown ? { toolCallId: 'c1', phase: 'started' } : { semantic: undefined, phase: 'requested' },
  );
});
