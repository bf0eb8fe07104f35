import type { ChatRunRequest, FollowUpRequest, NewFollowUp } from '#api/backend.ts';
import type { Records } from '#disk/records.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';

/** Much longer than pages and other devices ask what became of a message. */
const KEPT_SECONDS = 14 * 24 * 60 * 60;

/** Messages that wait for the current task to end. The page reports when it sends one. */
export class FollowUps {
  private readonly table;

  constructor(
    records: Records,
    /** Called when a message was removed before it was sent. */
    private readonly onWithdrawn: (message: FollowUpRequest) => void = () => {},
  ) {
    this.table = records.table<FollowUpRequest>('follow_ups');
  }

  /** In the order in which they will be sent. */
  waiting(projectId?: string): FollowUpRequest[] {
    return this.table
      .all()
      .filter((one) => one.status === 'pending' && (!projectId || one.project_id === projectId))
      .sort((a, b) => rank(a) - rank(b) || a.created_at - b.created_at);
  }

  /** The paths of everything attached to waiting messages. */
  attachments(projectId?: string): string[] {
    return this.waiting(projectId).flatMap(({ attachment_paths }) => attachment_paths);
  }

  create(projectId: string, given: NewFollowUp): FollowUpRequest {
    const existing = this.table.get(requiredText(given, 'request_id'));
    if (existing) return existing;
    this.forgetOld();
    return this.table.put(given.request_id, {
      request_id: given.request_id,
      project_id: projectId,
      content: given.content,
      attachment_paths: given.attachment_paths ?? [],
      review_handoff_ids: given.review_handoff_ids ?? [],
      delivery_mode: given.delivery_mode ?? 'wait',
      source: given.source ?? 'local',
      source_command_id: given.source_command_id ?? null,
      created_at: Date.now() / 1000,
      status: 'pending',
      admitted_run_id: null,
      last_error: null,
    });
  }

  /** A task has the id of the message that it came from. */
  admitted(taskId: string): void {
    const found = this.table.get(taskId);
    if (found?.status !== 'pending') return;
    // Its text is in its run, and can be very long.
    const admitted = { status: 'admitted', admitted_run_id: taskId, content: '' } as const;
    this.table.note(taskId, { ...found, ...admitted });
  }

  /**
   * Returns the message that waited until the run could begin. The id of an automation's run starts with
   * the time of its message.
   */
  messageOf({
    project_id,
    run_id,
  }: Pick<ChatRunRequest, 'project_id' | 'run_id'>): FollowUpRequest | undefined {
    const isScheduled = (one: FollowUpRequest) =>
      one.source === 'scheduled' &&
      one.project_id === project_id &&
      run_id.startsWith(`${Math.round(one.created_at * 1000)}-`);
    return this.table.get(run_id) ?? this.table.all().find(isScheduled);
  }

  /** A message that has been sent or cancelled stays as it is. */
  change(id: string, change: Partial<FollowUpRequest>): FollowUpRequest {
    const found = this.table.get(id);
    if (!found) throw new Refused(404, 'This message is not waiting');
    if (found.status !== 'pending') return found;
    const changed = { ...found, ...change };
    const stored = changed.status === 'pending' ? changed : { ...changed, content: '' };
    this.table.put(id, stored);
    if (stored.status === 'cancelled') this.onWithdrawn(stored);
    return stored;
  }

  /** Fails if the message isn't waiting in this session any more. */
  withdraw(projectId: string, id: string): void {
    const isHere = this.table.get(id)?.project_id === projectId;
    if (!isHere || this.change(id, { status: 'cancelled' }).status !== 'cancelled') {
      throw new Refused(404, 'This message is not waiting');
    }
  }

  sessions(): string[] {
    return this.table.all().map(({ project_id }) => project_id);
  }

  removeSession(projectId: string): void {
    this.table.removeWhere(({ project_id }) => project_id === projectId);
  }

  byCommand(commandId: string): FollowUpRequest {
    const found = this.table.all().find((one) => one.source_command_id === commandId);
    if (!found) throw new Refused(404, 'No message came from this command');
    return found;
  }

  private forgetOld(): void {
    const oldest = Date.now() / 1000 - KEPT_SECONDS;
    this.table.removeWhere(({ status, created_at }) => status !== 'pending' && created_at < oldest);
  }
}

function rank({ delivery_mode }: FollowUpRequest): number {
  return delivery_mode === 'send_now' ? 0 : 1;
}

export function followUpRoutes(followUps: FollowUps): BackendRoutes {
  return {
    'GET /projects/{projectId}/follow-ups': ({ parameters }) => ({
      items: followUps.waiting(parameters.projectId),
    }),
    'POST /projects/{projectId}/follow-ups': ({ parameters, body }) =>
      followUps.create(parameters.projectId, body),
    'POST /projects/{projectId}/follow-ups/{requestId}/send-now': ({ parameters }) => {
      for (const { request_id } of followUps.waiting(parameters.projectId)) {
        followUps.change(request_id, { delivery_mode: 'wait' });
      }
      return followUps.change(parameters.requestId, { delivery_mode: 'send_now' });
    },
    'DELETE /projects/{projectId}/follow-ups/{requestId}': ({ parameters }) =>
      followUps.change(parameters.requestId, { status: 'cancelled' }),
    'GET /follow-ups/pending': ({ query }) => ({
      items: followUps.waiting().filter((one) => !query.source || one.source === query.source),
    }),
    'GET /follow-ups/source-command/{commandId}': ({ parameters }) =>
      followUps.byCommand(parameters.commandId),
  };
}
