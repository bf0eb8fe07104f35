import { randomUUID } from 'node:crypto';
import type {
  ChatRunRequest,
  InteractionDecision,
  NextMessage,
  PendingInteraction,
} from '#api/backend.ts';
import type { Ask, ChatStep } from '#api/run-stream.ts';
import { PAGE_HEADERS } from './backend-process.ts';
import { plainRequest } from './plain-request.ts';

/** What the user does when the agents ask a question or for approval. */
export interface User {
  reply(question: string): string;
  allows(ask: Ask): boolean;
  /** How far an approval reaches. */
  scope?: 'once' | 'run' | 'space';
}

export interface Ending {
  step: 'end' | 'wait_confirm' | 'error';
  text: string;
}

/** A session with the agents. It sends the same requests as the page. */
export class Chat {
  readonly steps: ChatStep[] = [];
  readonly projectId = randomUUID();
  private readonly closing = new AbortController();
  private readonly told: string[] = [];
  private lastRun: Partial<ChatRunRequest> = {};
  private stream: AsyncIterator<ChatStep> | null = null;

  constructor(
    private address: string,
    private readonly request: Pick<ChatRunRequest, 'api_url'> & Partial<ChatRunRequest>,
    private readonly user: User,
    private readonly headers: Record<string, string> = {},
  ) {}

  /** Sends a message and waits until its task has ended. */
  async ask(question: string, attaches: string[] = [], id?: string): Promise<Ending> {
    await this.send(question, attaches, id);
    const ending = await this.untilEnd();
    const run = this.told.length + 1;
    this.told.push(`Run ${run}:\nUser request: ${question}\nResult: ${ending.text}`);
    return ending;
  }

  /** Sends a message as an automation does, and waits until its task has ended. */
  async askByAutomation(question: string): Promise<Ending> {
    const request_id = randomUUID();
    const message = { request_id, content: question, source: 'scheduled' };
    await this.post(`/projects/${this.projectId}/follow-ups`, message);
    return this.ask(question, [], request_id);
  }

  async send(
    question: string,
    attaches: string[] = [],
    task_id: string = randomUUID(),
  ): Promise<void> {
    const message: NextMessage = { question, task_id, attaches };
    if (this.told.length > 0) message.project_context = this.told.join('\n\n');
    this.lastRun = { ...message, run_id: task_id };
    if (this.stream) await this.post(`/chat/${this.projectId}`, message);
    else await this.open(this.lastRun);
  }

  private async open(more: Partial<ChatRunRequest>): Promise<void> {
    const request = plainRequest({
      project_id: this.projectId,
      model_platform: 'openai-compatible-model',
      model_type: 'recorded',
      api_key: 'sk-test',
      session_mode: 'single-agent',
      ...this.request,
      ...more,
    });
    const response = await this.fetch('POST', '/chat', request);
    this.stream = readSteps(response);
  }

  /** Ends the session's stream, as the page does after an error. */
  async leave(): Promise<void> {
    await this.fetch('DELETE', `/chat/${this.projectId}`);
    this.stream = null;
  }

  /** Goes on without resuming a task after the backend was ended. */
  moveTo(address: string): void {
    this.address = address;
    this.stream = null;
  }

  /** Resumes a task after the backend was ended, as the page does. */
  async resume(address: string): Promise<Ending> {
    this.moveTo(address);
    const { run_id } = this.lastRun;
    await this.post(`/runs/${run_id}/resume`, { request_id: 'resume', reason: 'explicit_resume' });
    await this.open({ ...this.lastRun, resume_request_id: 'resume' });
    return this.untilEnd();
  }

  async untilEnd(): Promise<Ending> {
    for (;;) {
      const { step, data } = await this.next();
      if (step === 'end' || step === 'wait_confirm' || step === 'error') {
        return { step, text: wordsOf(data) };
      }
    }
  }

  /** Returns the next step, after letting the user respond if necessary. */
  async next(): Promise<ChatStep> {
    const next = await this.stream?.next();
    if (!next || next.done) throw new Error('The chat stream has ended');
    const message = next.value;
    this.steps.push(message);
    if (message.step === 'to_sub_tasks') {
      await this.fetch('PUT', `/task/${this.projectId}`, { task: message.data.sub_tasks });
      await this.post(`/task/${this.projectId}/start`, {});
    }
    if (message.step === 'ask') await this.answer(message.data);
    return message;
  }

  async until(step: ChatStep['step']): Promise<ChatStep> {
    for (;;) {
      const message = await this.next();
      if (message.step === step) return message;
    }
  }

  async post(path: string, body: object): Promise<void> {
    await this.fetch('POST', path, body);
  }

  async control(action: 'pause' | 'resume'): Promise<void> {
    await this.fetch('PUT', `/task/${this.projectId}/take-control`, { action });
  }

  async endSession(): Promise<void> {
    await this.fetch('PUT', `/task/${this.projectId}/take-control`, { action: 'stop' });
  }

  close(): void {
    this.closing.abort();
  }

  private async answer(ask: Ask): Promise<void> {
    if (ask.interaction_type !== 'approval') {
      const { interaction_id, agent } = ask;
      const reply = this.user.reply(ask.question);
      return this.post(`/chat/${this.projectId}/human-reply`, { agent, reply, interaction_id });
    }
    const path = `/runs/${ask.run_id}/interactions`;
    const waiting: { interactions: PendingInteraction[] } = await (
      await this.fetch('GET', path)
    ).json();
    // The answer to another question may have covered it.
    if (!waiting.interactions.some((one) => one.interaction_id === ask.interaction_id)) return;
    const { scope = 'once' } = this.user;
    const decision: InteractionDecision = {
      decision_request_id: randomUUID(),
      decision: { decision: this.user.allows(ask) ? 'approved' : 'rejected', scope },
      expected_version: ask.version,
      action_digest: ask.action_digest,
      actor_type: 'user',
      actor_id: '1',
      source: 'desktop',
      continue_active_attempt: true,
    };
    await this.post(`${path}/${ask.interaction_id}/decisions`, decision);
  }

  private async fetch(method: string, path: string, body?: object): Promise<Response> {
    const response = await fetch(this.address + path, {
      method,
      headers: { ...PAGE_HEADERS, 'Content-Type': 'application/json', ...this.headers },
      body: body && JSON.stringify(body),
      signal: this.closing.signal,
    });
    if (response.ok) return response;
    throw new Error(`${method} ${path}: ${response.status} ${await response.text()}`);
  }
}

async function* readSteps(response: Response): AsyncGenerator<ChatStep, undefined> {
  let text = '';
  for await (const piece of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    const events = (text + piece).split('\n\n');
    text = events.pop() ?? '';
    for (const event of events) {
      const start = event.indexOf('data: ');
      // Comments in the stream have no data.
      if (start >= 0) yield JSON.parse(event.slice(start + 6));
    }
  }
}

function wordsOf(data: string | object): string {
  if (typeof data === 'string') return data;
  const { message, content } = data as { message?: string; content?: string };
  return message ?? content ?? '';
}
