/*
 * Runs short made-up journals through the same steps as real events, from normalizing and
 * projecting to the timeline and the narrative, and compares the result as one line of text. Small
 * builders make the events, so each case shows only the fields that matter to it. The last tests
 * cover the open plan and the grouping by agent, which work on the items themselves.
 */
import { expect, test } from 'vitest';
import { ProjectProjections } from '#page/run-engine/events/project-projections.ts';
import { normalizeRunEvent } from '#page/run-engine/events/run-event.ts';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { TimelineReader } from '../timeline/timeline-reader.ts';
import { groupNarrativeItemsByAgent } from './item-groups.ts';
import type { NarrativeItem } from './narrative-item.ts';
import { buildRunNarrative } from './run-narrative.ts';

/**
 * All events belong to one run, so only the first run is read. A journal that yields no run gives
 * an empty story.
 */
function narrate(happenings: Happening[], openPlan?: string): NarrativeItem[] {
  const projections = new ProjectProjections(PROJECT);
  for (const event of journalOf('r', happenings)) projections.apply(normalizeRunEvent(event));
  const [run] = new TimelineReader().buildTimelineRuns(projections.publish().chat.nodes);
  return run ? buildRunNarrative(run, openPlan) : [];
}

/** A story in short: what was said, and in brackets what was done. */
function tell(items: readonly NarrativeItem[]): string {
  return items
    .map((item) => {
      if (item.kind === 'segment') return `${item.narration}[${item.label}]`;
      if (item.kind === 'plan') return 'plan';
      if (item.kind === 'notice') return `notice ${item.node.content}`;
      // A subagent gets round brackets even if it did nothing, which sets it apart from a question
      // to the user.
      const children = item.kind === 'subagent' ? `(${tell(item.children ?? [])})` : '';
      return item.call.title + children;
    })
    .join(' | ');
}

const event = (event_type: string, payload = {}): Happening => ({ event_type, payload });
const say = (text: string) => event('message.completed', { role: 'assistant', content: text });
/**
 * The title equals the tool's name unless a case overrides it, so an expected "[x]" can be traced
 * to its call.
 */
const call = (tool_name: string, more = {}) =>
  event('tool.completed', { tool_name, display_title: tool_name, ...more });
/**
 * A step is requested while pending and updated afterwards, always under the same id. The id is
 * also its title, which is why "Read" is told as narration until a summary replaces it.
 */
const step = (id: string, status: string, more = {}) =>
  event(status === 'pending' ? 'step.requested' : 'step.updated', {
    step: { step_id: id, status, title: id, ...more },
  });
/**
 * Both events share the interaction's id, which ties the answer to its question. The decision
 * comes either as a word, where case and blanks around it don't matter, or as the id of an option.
 */
const decide = (payload: object) => [
  event('approval.requested', {
    interaction_id: 'i',
    question: 'May I?',
    options: [
      { id: 'deny', label: 'Not now' },
      { id: 'ok', label: 'Fine' },
    ],
  }),
  event('approval.decided', { interaction_id: 'i', ...payload }),
];

// Two calls of the same tool share a label with a count, as in "Searched · 2 actions", but
// different tools leave only "2 actions". A step keeps the place where it began, so "Read" comes
// first although it is completed after "Write" has started, and "Rest", which stays pending, isn't
// told. A notice with the id of a call isn't told on its own either.
test.each<[Happening[], string]>([
  [
    [say('I search.'), call('web_search'), call('web_search'), say('I write.'), call('write_it')],
    'I search.[Searched · 2 actions] | I write.[write_it]',
  ],
  [[call('take_photo'), call('take_photo')], '[Take photo · 2 actions]'],
  [[call('web_search'), call('read_file')], '[2 actions]'],
  [
    [call('x', { agent_id: 'a' }), call('y', { agent_id: 'b' }), call('z', { agent_id: 'b' })],
    '[x] | [2 actions]',
  ],
  [[call('x'), ...decide({ decision: 'approved' }), call('y')], '[x] | You · Allowed | [y]'],
  [decide({ decision: ' Denied ' }), 'You · Rejected'],
  [decide({ decision: { option_id: 'deny' } }), 'You · Rejected'],
  [decide({ decision: { option_id: 'ok' } }), 'You · Allowed'],
  [
    [
      call('register agent'),
      mirrored('task_state', { task_id: '1', state: 'DONE', content: 'Read' }),
      mirrored('task_state', { task_id: '2', state: 'FAILED', content: 'Write' }),
    ],
    '[Write]',
  ],
  [
    [
      step('Read', 'pending'),
      step('Read', 'running'),
      call('x'),
      step('Write', 'running', { summary: 'I write.' }),
      step('Read', 'completed'),
      step('Rest', 'pending'),
    ],
    'Read[Completed] | [x] | I write.[In progress]',
  ],
  [
    [
      call('agent_run_subagent', { subagent_agent_id: 'sub' }),
      call('x', { agent_id: 'sub' }),
      call('y', { agent_id: 'main' }),
    ],
    'agent_run_subagent([x]) | [y]',
  ],
  [
    [
      call('x', { tool_call_id: 'c' }),
      event('notice.info', { tool_call_id: 'c', content: 'Slow' }),
      event('notice.info', { content: 'Late' }),
    ],
    '[x] | notice Late',
  ],
])('%j is told as "%s"', (happenings, expected) => {
  expect(tell(narrate(happenings))).toBe(expected);
});

test('only the plan that waits for the user is shown', () => {
  // Both plans have the same content, so only the id of the event can tell which one is open.
  // Without an id, neither is shown.
  const plan = event('plan.created', { tasks: ['Read'] });
  expect(tell(narrate([plan, plan], 'r-2'))).toBe('plan');
  expect(narrate([plan, plan])).toEqual([]);
});

test('in a team, everything that one agent did is grouped, including its questions', () => {
  // The question carries Ann's name but no id, so it can join her group only by name. The notice
  // belongs to no agent and therefore splits Bob's calls into two groups.
  const items = narrate([
    call('x', { agent_id: '1', agent_name: 'Ann' }),
    event('interaction.requested', { interaction_id: 'i', question: 'Why?', agent_name: 'Ann' }),
    call('y', { agent_id: '2', agent_name: 'Bob' }),
    event('notice.info', { content: 'Late' }),
    call('z', { agent_id: '2', agent_name: 'Bob' }),
  ]);
  const entries = groupNarrativeItemsByAgent(items, true);
  expect(
    entries.map((entry) => (entry.kind === 'agent' ? [entry.agentName, entry.items.length] : [])),
  ).toEqual([['Ann', 2], ['Bob', 1], [], ['Bob', 1]]);
  // Outside a team, each item remains an entry of its own.
  expect(groupNarrativeItemsByAgent(items, false)).toHaveLength(items.length);
});
