import { randomUUID } from 'node:crypto';
import type { Todo } from '#api/run-stream.ts';
import type { Run } from '../runs/run.ts';
import type { WorkLog } from './work-log.ts';

/** The to-do list of an agent that works alone. The page shows the agent's work by list item. */
export class TodoList {
  private todos: Todo[];

  constructor(
    private readonly run: Run,
    private readonly agentId: string,
    private readonly task: string,
    private readonly log: WorkLog,
  ) {
    this.todos = log.recall('todos') ?? [];
  }

  /** Until the agent writes a list, the task is its only item. */
  begin(): void {
    // The page has lost the list if the run was interrupted.
    if (this.todos.length > 0) this.show();
    else this.replace([{ content: this.task, status: 'in_progress' }]);
  }

  /** The id of the current item. */
  get current(): string {
    const { todos } = this;
    const item = todos.find(({ status }) => status === 'in_progress') ?? todos.at(-1);
    return item?.id ?? '';
  }

  replace(items: Pick<Todo, 'content' | 'status'>[]): void {
    const before = this.todos;
    const isFirstList = before.length === 1 && before[0]?.content === this.task;
    this.todos = items.map(({ content, status }, index) => {
      // Items with the same text keep their id, and with it the work shown below them. The first
      // item also gets the work from before there was a list.
      const known =
        isFirstList && index === 0 ? before[0] : before.find((one) => one.content === content);
      return { id: known?.id ?? randomUUID(), content, active_form: content, status };
    });
    this.log.remember('todos', this.todos);
    this.show();
  }

  private show(): void {
    // The page only shows lists that a tool call has written.
    if (this.todos.some(({ content }) => content !== this.task)) this.recordWriting();
    this.run.step('todo_state', { agent_id: this.agentId, todos: this.todos });
  }

  private recordWriting(): void {
    const semantic = {
      kind: 'plan_operation',
      subject: { type: 'tool_call', id: randomUUID() },
      lifecycle: { phase: 'started', status: 'running' },
      completeness: { state: 'complete' },
    };
    const versions = { display_schema_version: 1, semantic_schema_version: 1 };
    const payload = { tool_name: 'todo_write', ...versions, semantic };
    this.run.record({ event_type: 'tool.started', payload });
  }

  /** Call this when the agent has answered. Completes the current item. */
  finish(): void {
    if (!this.todos.some(({ status }) => status === 'in_progress')) return;
    this.replace(
      this.todos.map(({ content, status }) => ({
        content,
        status: status === 'in_progress' ? 'completed' : status,
      })),
    );
  }
}
