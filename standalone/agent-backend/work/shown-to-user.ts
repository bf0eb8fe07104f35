import { randomUUID } from 'node:crypto';
import { relative, sep } from 'node:path';
import type { Run } from '../runs/run.ts';
import type { Label, ToolResult, ToolUse } from './tools/tool.ts';

const LONGEST_OUTPUT = 4000;

/** Shows the user what an agent is doing. */
export class ShownWork {
  private tokens = 0;
  /** What the agent is repeating. */
  private repeated = '';

  constructor(
    private readonly run: Run,
    private readonly agent: { id: string; name: string; folder: string; answersUser?: boolean },
    /** The id of the agent's current task or list item. Null means that nothing is shown. */
    private readonly subtask: () => string | null,
  ) {}

  /** Shows the user an answer while the agent is writing it. `read` returns the text so far. */
  write(read: () => string): void {
    if (!this.agent.answersUser || this.run.signal.aborted) return;
    this.run.draft.write(() => {
      const text = read();
      return this.repeated.startsWith(text) ? this.repeated : text;
    });
  }

  /** Call this if the agent has to repeat its answer. Whoever reads it notices nothing. */
  keep(): void {
    this.repeated = this.run.draft.text;
  }

  /** Call this if what the agent was writing isn't an answer after all. */
  withdraw(): void {
    this.repeated = '';
    this.write(() => '');
  }

  /** Shows what the agent says while it works, and not as its answer. */
  note(notice: string): void {
    const process_task_id = this.subtask();
    if (process_task_id === null) {
      this.withdraw();
      return;
    }
    this.repeated = '';
    const draft = this.agent.answersUser ? this.run.draft.end() : {};
    this.run.step('notice', { process_task_id, notice, ...draft });
  }

  /** Shows something that the user must know even before there is a plan. */
  tell(notice: string): void {
    this.run.step('notice', { process_task_id: this.subtask() ?? '', notice });
  }

  used(tokens: number): void {
    // Not every service counts tokens.
    if (tokens === 0) return;
    this.tokens += tokens;
    const { id } = this.agent;
    this.run.step('request_usage', { agent_id: id, tokens, step_total_tokens: this.tokens });
  }

  /** Shows the call of a tool from start to finish. */
  async use(
    label: Label | undefined,
    work: (how: ToolUse) => Promise<ToolResult>,
  ): Promise<ToolResult> {
    const { signal } = this.run;
    if (!label) return work({ signal, print() {}, wrote() {} });

    const process_task_id = this.subtask() ?? '';
    const { name: agent_name, folder } = this.agent;
    const how: ToolUse = {
      signal,
      print: (output) => this.run.step('terminal', { agent_name, process_task_id, output }),
      wrote: (file_path) =>
        this.run.step('write_file', {
          agent_name,
          process_task_id,
          file_path,
          // Other devices also read the journal, and local paths mean nothing to them.
          relative_path: relative(folder, file_path).replaceAll(sep, '/'),
        }),
      tell: (notice) => this.tell(notice),
    };
    const call = {
      // Not the model's own id: some models begin anew with every answer.
      tool_call_id: randomUUID(),
      agent_id: this.agent.id,
      agent_name,
      process_task_id,
      toolkit_name: label.kit,
      method_name: label.method,
    };
    this.run.step('activate_toolkit', { ...call, message: label.input });
    // A stopped run doesn't show anything any more.
    const end = (message: string) =>
      signal.aborted ||
      this.run.step('deactivate_toolkit', { ...call, message: message.slice(0, LONGEST_OUTPUT) });
    try {
      const result = await work(how);
      end(typeof result === 'string' ? result : result.text);
      return result;
    } catch (error) {
      end((error as Error).message);
      throw error;
    }
  }
}
