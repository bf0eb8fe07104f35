import type { SessionMode } from '#api/backend.ts';

export interface Step {
  step: string;
  data: unknown;
}

/**
 * Each process_task_id names one of the sub_tasks in planSteps.
 */
const AGENTS = [
  { agent_id: 'ag-b', agent_name: 'browser_agent', process_task_id: 's1' },
  { agent_id: 'ag-d', agent_name: 'document_agent', process_task_id: 's2' },
];
const ALONE = { agent_id: 'ag-s', agent_name: 'single_agent', process_task_id: 't1' };

export function planSteps(mode: SessionMode): Step[] {
  if (mode === 'single-agent') {
    const todos = [
      { id: 't1', content: 'Compare', active_form: 'Comparing', status: 'in_progress' },
    ];
    return [{ step: 'todo_state', data: { agent_id: 'ag-s', todos } }];
  }
  const sub_tasks = [
    { id: 's1', content: 'Research' },
    { id: 's2', content: 'Write the report' },
  ];
  return [
    ...AGENTS.map((agent) => ({ step: 'create_agent', data: { ...agent, tools: [] } })),
    { step: 'to_sub_tasks', data: { summary_task: 'Regions|Compare them', sub_tasks } },
  ];
}

export function firstTurns(mode: SessionMode): Step[] {
  if (mode === 'single-agent') return [];
  return AGENTS.flatMap((agent) => [
    {
      step: 'assign_task',
      data: { assignee_id: agent.agent_id, task_id: agent.process_task_id, state: 'running' },
    },
    { step: 'activate_agent', data: { ...agent, message: 'I look at the figures first.' } },
  ]);
}

const TOOLS = [
  ['Search Toolkit', 'search_google', 'note apps for small teams'],
  ['Browser Toolkit', 'visit page', 'https://example.test/notes'],
  ['Terminal Toolkit', 'shell exec', 'wc -l sales.csv'],
  ['Note Taking Toolkit', 'append note', 'The north has grown by 12 % since Monday'],
];

/** The start and end of each tool call. In a workforce, agents take turns after a hundred calls. */
export function toolStep(index: number, mode: SessionMode): Step {
  // Two indexes make one call: 200 begins call 100 and 201 ends it. In a workforce, calls 0 to 99
  // belong to the first agent, 100 to 199 to the second, and 200 goes back to the first.
  const call = Math.floor(index / 2);
  const [toolkit_name, method_name, input] = TOOLS[call % TOOLS.length] ?? [];
  const agent = mode === 'single-agent' ? ALONE : AGENTS[Math.floor(call / 100) % 2];
  const isBeginning = index % 2 === 0;
  return {
    step: isBeginning ? 'activate_toolkit' : 'deactivate_toolkit',
    data: {
      ...agent,
      toolkit_name,
      method_name,
      message: isBeginning ? `${input} ${call}` : `Ten results, of which three fit (${call})`,
    },
  };
}
