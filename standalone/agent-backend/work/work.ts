import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChatRunRequest, PermissionProfile } from '#api/backend.ts';
import type { Work } from '../runs/conductor.ts';
import type { Run } from '../runs/run.ts';
import { type BrowserView, takeBrowserView } from './browser-view.ts';
import { findChanges, readFolder } from './changed-files.ts';
import { connectModel, type Model } from './model.ts';
import { isUnclear, PLANNING, type Plan, type PlannedTask, planFor, readPlan } from './plan.ts';
import type { ProgressPages } from './progress-page.ts';
import { type CommandEnd, runCommand } from './shell.ts';
import { type Team, teamOf } from './team.ts';

export interface Workplace {
  /** The folder in which this run works. */
  folderOf(request: ChatRunRequest): Promise<string>;
  permissionOf(request: ChatRunRequest): PermissionProfile['profile_name'];
  /** The backend's own address, for pages that it shows. */
  address(): string;
  pages: ProgressPages;
}

interface Finding {
  task: PlannedTask;
  isDone: boolean;
  result: string;
}

/** What a run does by itself: plan the task, work in the folder, show it, write down what came of it. */
export function createWork(place: Workplace): Work {
  return async (run) => {
    const worker = new Worker(run, place, await place.folderOf(run.request));
    await worker.work();
  };
}

class Worker {
  private readonly team: Team;
  private model: Model | null;
  /** Why there is none, for the report. */
  private withoutModel = 'No model was used: none is connected.';
  private readonly findings: Finding[] = [];
  private readonly allowed = new Set<string>();

  constructor(
    private readonly run: Run,
    private readonly place: Workplace,
    private readonly folder: string,
  ) {
    this.team = teamOf(run);
    this.model = connectModel(run.request);
  }

  async work(): Promise<void> {
    this.run.step('confirmed', { question: this.run.request.question });
    await mkdir(this.folder, { recursive: true });
    const before = await readFolder(this.folder);
    const view = await takeBrowserView(this.run.request);
    try {
      this.team.gather();
      const { title, tasks } = this.run.stored.plan ?? (await this.agreeOnPlan(view !== null));
      this.team.share(tasks);
      const page = this.place.pages.show(() => ({
        title,
        tasks: tasks.map((task) => ({ content: task.content, state: this.stateOf(task, tasks) })),
      }));
      try {
        for (const task of tasks) await this.carryOut(task, view, page.path);
      } finally {
        page.remove();
      }
    } finally {
      view?.close();
    }
    this.run.step('artifact_manifest', await findChanges(this.folder, before));
    this.run.step('end', { message: this.report() });
  }

  private async agreeOnPlan(canBrowse: boolean): Promise<Plan> {
    const plan = await this.makePlan(canBrowse);
    const agreed = await this.team.agreeOn(plan);
    const final = { ...plan, tasks: withUsersChanges(plan.tasks, agreed) };
    this.run.remember({ plan: final });
    return final;
  }

  private async makePlan(canBrowse: boolean): Promise<Plan> {
    let question = this.run.request.question;
    let answer = readPlan(await this.askModel(PLANNING, question));
    if (answer.question || (!this.model && isUnclear(question))) {
      const { reply = '' } = await this.run.ask({
        interaction_type: 'question',
        agent: 'document_agent',
        question: answer.question ?? 'What should come out of this task?',
      });
      question = `${question}\n${reply}`;
      answer = readPlan(await this.askModel(PLANNING, question));
    }
    return answer.plan ?? planFor(question, { canBrowse });
  }

  private async carryOut(task: PlannedTask, view: BrowserView | null, page: string): Promise<void> {
    await this.run.mayGoOn();
    const done = this.run.stored.done.find((one) => one.id === task.id);
    if (done) {
      // Taken up again after an interruption: nothing is done twice.
      this.findings.push({ task, isDone: true, result: done.result });
      return;
    }
    this.team.begin(task);
    const end = await this.attempt(task, view, page);
    this.findings.push({ task, ...end });
    this.team.end(task, end);
    if (!end.isDone) return;
    this.run.remember({ done: [...this.run.stored.done, { id: task.id, result: end.result }] });
  }

  private async attempt(task: PlannedTask, view: BrowserView | null, page: string) {
    try {
      return { isDone: true, result: await this.perform(task, view, page) };
    } catch (error) {
      this.run.signal.throwIfAborted();
      return { isDone: false, result: (error as Error).message };
    }
  }

  private async perform(
    task: PlannedTask,
    view: BrowserView | null,
    page: string,
  ): Promise<string> {
    const { job } = task;
    switch (job.kind) {
      case 'look':
        return this.command(task, process.platform === 'win32' ? 'dir' : 'ls -la');
      case 'command':
        await this.allow(job.command);
        return this.command(task, job.command);
      case 'browse': {
        if (!view) throw new Error('No browser is free.');
        const address = job.address ?? `${this.place.address()}${page}`;
        return this.team.use(
          task,
          {
            kit: 'Browser Toolkit',
            method: 'visit page',
            input: address,
            output: (title: string) => title,
          },
          async () => (await view.open(address)).title || address,
        );
      }
      case 'write':
        return this.write(task, job.file);
      case 'think': {
        const answer = await this.askModel(
          'Carry out this step and answer briefly.',
          this.soFar(task),
        );
        if (answer) return answer;
        throw new Error('This step needs a model, and none is connected.');
      }
    }
  }

  private async command(task: PlannedTask, command: string): Promise<string> {
    const { exitCode, output } = await this.team.use<CommandEnd>(
      task,
      {
        kit: 'Terminal Toolkit',
        method: 'shell exec',
        input: command,
        output: (end) => end.output,
      },
      () =>
        runCommand({
          command,
          folder: this.folder,
          signal: this.run.signal,
          onOutput: (text) => this.team.print(task, text),
        }),
    );
    if (exitCode !== 0) throw new Error(`"${command}" ended with exit code ${exitCode}.`);
    return output.trim() || 'The command printed nothing.';
  }

  private async write(task: PlannedTask, file: string): Promise<string> {
    if (this.place.permissionOf(this.run.request) === 'read_only') {
      throw new Error('This Space may only be read.');
    }
    const path = join(this.folder, file);
    const text =
      (await this.askModel(
        'Write the document that the task asks for, in Markdown, from what was found.',
        this.soFar(task),
      )) ?? this.document();
    return this.team.use(
      task,
      { kit: 'File Write Toolkit', method: 'write to file', input: path, output: () => path },
      async () => {
        await writeFile(path, text);
        this.team.wrote(task, path);
        return `${file} written`;
      },
    );
  }

  /** Asks the user, once for each command, unless the space lets the agents act. */
  private async allow(command: string): Promise<void> {
    const profile = this.place.permissionOf(this.run.request);
    if (profile === 'read_only') throw new Error('This Space may only be read.');
    if (profile !== 'request_approval' || this.allowed.has(command)) return;
    const { decision } = await this.run.ask({
      interaction_type: 'approval',
      agent: 'developer_agent',
      title: 'Run a command',
      question: 'May this command run in the folder?',
      operation: 'shell.exec',
      target_resources: [this.folder],
      display_arguments: { command },
      allowed_scopes: ['once', 'run'],
    });
    if (!decision || !('decision' in decision) || decision.decision !== 'approved') {
      throw new Error('The user did not allow this command.');
    }
    if (decision.scope === 'run') this.allowed.add(command);
  }

  /** Null without a model; one that fails is not asked again. */
  private async askModel(instructions: string, question: string): Promise<string | null> {
    if (!this.model) return null;
    try {
      return await this.model.write(instructions, question, this.run.signal);
    } catch (error) {
      this.run.signal.throwIfAborted();
      this.withoutModel = `The model ${this.model.name} did not answer: ${(error as Error).message}`;
      this.model = null;
      return null;
    }
  }

  private soFar(task: PlannedTask): string {
    const { question, project_context } = this.run.request;
    const found = this.findings.map((one) => `## ${one.task.content}\n${one.result}`).join('\n\n');
    return [project_context, `Task: ${question}`, found, `Now: ${task.content}`]
      .filter(Boolean)
      .join('\n\n');
  }

  private document(): string {
    const parts = this.findings.map(({ task, result }) => {
      const isOutput = task.job.kind === 'look' || task.job.kind === 'command';
      return `## ${task.content}\n\n${isOutput ? fenced(result) : result}\n`;
    });
    return `# ${this.run.request.question.trim()}\n\n${this.withoutModel}\n\n${parts.join('\n')}`;
  }

  private report(): string {
    const lines = this.findings.map(
      ({ task, isDone, result }) => `- ${task.content}${isDone ? '' : `: ${result}`}`,
    );
    const failed = this.findings.filter((one) => !one.isDone).length;
    const outcome = failed ? `${failed} of ${this.findings.length} steps failed.` : 'Done.';
    const model = this.model ? `Written by ${this.model.name}.` : this.withoutModel;
    return `<summary>${outcome} ${model}\n\n${lines.join('\n')}</summary>`;
  }

  private stateOf(task: PlannedTask, tasks: PlannedTask[]): string {
    const finding = this.findings.find((one) => one.task === task);
    if (finding) return finding.isDone ? 'done' : 'failed';
    return tasks.indexOf(task) === this.findings.length ? 'running' : 'waiting';
  }
}

/** The user may have taken lines away, written them anew, or added some. */
function withUsersChanges(
  tasks: PlannedTask[],
  agreed: { id: string; content: string }[],
): PlannedTask[] {
  return agreed.map(({ id, content }) => {
    const planned = tasks.find((task) => task.id === id);
    return planned?.content === content ? planned : { id, content, job: { kind: 'think' } };
  });
}

function fenced(text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}
