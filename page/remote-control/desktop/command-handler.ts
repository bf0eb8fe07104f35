import type { FollowUpRequest } from '#api/backend.ts';
import type { CommandAck, ReceivedCommand, RemoteCommand } from '#api/remote-control.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { hasBegun, markAsBegun } from './begun-commands.ts';
import type { CommandInbox } from './command-inbox.ts';
import { RateLimit } from './rate-limit.ts';
import type { ResultOutbox } from './result-outbox.ts';

interface Dependencies {
  inbox: CommandInbox;
  outbox: ResultOutbox;
  /** Carries the command out, and returns the result for its sender. */
  execute(command: RemoteCommand): Promise<Record<string, unknown> | undefined>;
  /** The message that a command has left with the backend. Fails as not found without one. */
  findMessage(commandId: string): Promise<FollowUpRequest>;
  /** Keeps the user's other windows from acting under the same name in the meantime. */
  inTurn<Value>(name: string, act: () => Promise<Value>): Promise<Value>;
}

interface Delivery {
  /** The command had to wait for the desktop, and waits until there is room for it. */
  isBacklog: boolean;
  /** Called once the command has been stored. */
  onReceived(): void;
}

interface CommandState {
  outcome: Promise<CommandAck>;
  /** Once it is known. */
  ack?: CommandAck;
}

const MOST_STATES = 200;

/** Carries out each command at most once, however often and to however many windows it is delivered. */
export class CommandHandler {
  private readonly states = new Map<string, CommandState>();
  private readonly limit = new RateLimit();

  constructor(private readonly dependencies: Dependencies) {}

  /** Never throws: the sender gets any error in the answer. */
  async handle(command: RemoteCommand, delivery: Delivery): Promise<CommandAck> {
    const known = this.states.get(command.id);
    if (known?.ack) return replayed(known.ack);
    if (known) return known.outcome;
    const state: CommandState = {
      outcome: this.dependencies.inTurn(`quelix:remote-command:${command.id}`, () =>
        this.process(command, delivery),
      ),
    };
    this.states.set(command.id, state);
    state.ack = await state.outcome;
    this.forgetOldest();
    return state.ack;
  }

  private async process(command: RemoteCommand, delivery: Delivery): Promise<CommandAck> {
    const { inbox } = this.dependencies;
    const event_id = `${command.id}:admission`;
    let hasRoom: boolean;
    try {
      const received = await inbox.receive(command);
      delivery.onReceived();
      const known = await this.findOutcome(command, received);
      if (known) return known;
      if (!received.may_execute) {
        const reason = 'expired_or_receipt_not_confirmed';
        await inbox.admit(command, { status: 'rejected', event_id, reason });
        const message = 'Command expired or could not pass its receipt gate';
        return failure('COMMAND_RECEIPT_NOT_CONFIRMED', message);
      }
      hasRoom = !isLimited(command) || (await this.limit.pass(delivery.isBacklog));
      await inbox.admit(command, { status: 'accepted', event_id });
    } catch (error) {
      // Another window had started it, but is gone now. Perhaps the backend couldn't say so.
      const isRefused = (error as { status?: unknown }).status === 409;
      if (isRefused || hasBegun(command.id)) return this.recover(command);
      // The sender is told that it failed, so it must not take effect later.
      return this.settle(command, failureOf(error));
    }
    return this.settle(
      command,
      hasRoom
        ? await this.execute(command)
        : failure('BRIDGE_RATE_LIMIT', 'Too many remote commands in a short time'),
    );
  }

  private async findOutcome(
    command: RemoteCommand,
    { command: { state, last_error }, execution_event: told }: ReceivedCommand,
  ): Promise<CommandAck | null> {
    if (told) {
      const { result = {}, error_code, error } = told.payload;
      const isCompleted = told.event_type === 'execution.completed';
      return replayed(isCompleted ? success(result) : failure(error_code, error));
    }
    const kept = this.dependencies.outbox.find(command.id);
    if (kept) {
      const { status, result, error_code, error } = kept;
      const ack = status === 'completed' ? success(result) : failure(error_code, error);
      return replayed(await this.settle(command, ack, kept.event_id));
    }
    switch (state) {
      case 'accepted':
        return this.recover(command);
      case 'rejected':
        return replayed(failure('COMMAND_REJECTED', last_error || 'Command was rejected'));
      case 'completed':
      case 'failed':
        return failure(
          'COMMAND_RESULT_INTEGRITY_ERROR',
          'Durable command state has no replayable execution result',
        );
      default:
        return null;
    }
  }

  /** The page that had begun to carry it out is gone. */
  private async recover(command: RemoteCommand): Promise<CommandAck> {
    const unknown = failure(
      'COMMAND_OUTCOME_UNKNOWN_AFTER_RESTART',
      'The command was admitted before Desktop restarted; it was not replayed.',
    );
    if (command.type === 'user_message') {
      try {
        const message = await this.dependencies.findMessage(command.id);
        const ack = success(describeMessage(message));
        return replayed(await this.settle(command, ack, `${command.id}:result`));
      } catch (error) {
        // The message may exist; the next attempt will find out.
        if (!isNotFound(error)) return unknown;
      }
    }
    return this.settle(command, unknown, `${command.id}:recovery-outcome-unknown`);
  }

  private async execute(command: RemoteCommand): Promise<CommandAck> {
    markAsBegun(command.id);
    try {
      return success(await this.dependencies.execute(command));
    } catch (error) {
      return failureOf(error);
    }
  }

  /** Records the outcome of the command. */
  private async settle(
    command: RemoteCommand,
    ack: CommandAck,
    event_id = `${command.id}:execution-result`,
  ): Promise<CommandAck> {
    const { status, result = {}, error_code, error } = ack;
    const outcome = status === 'acknowledged' ? 'completed' : 'failed';
    await this.dependencies.outbox
      .post(command, { status: outcome, event_id, result, error_code, error })
      .catch((reason) =>
        console.warn('[RemoteControlBridge] Command result queued for retry', command.id, reason),
      );
    return ack;
  }

  private forgetOldest(): void {
    for (const [id, { ack }] of this.states) {
      if (this.states.size <= MOST_STATES) return;
      if (ack) this.states.delete(id);
    }
  }
}

/** Commands that only change what the page shows aren't limited. */
function isLimited({ type }: RemoteCommand): boolean {
  return type !== 'switch_project_view' && !type.startsWith('space_');
}

function success(result?: Record<string, unknown>): CommandAck {
  return { status: 'acknowledged', ...(result && { result }) };
}

function failure(error_code = 'COMMAND_FAILED', error = 'Remote command failed'): CommandAck {
  return { status: 'failed', error_code, error };
}

function failureOf(error: unknown): CommandAck {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: string };
  const known = typeof code === 'string' && code ? code : 'BRIDGE_BRAIN_UNREACHABLE';
  return failure(known, message || undefined);
}

function replayed(ack: CommandAck): CommandAck {
  return { ...ack, replayed_from_cache: true };
}

function describeMessage(message: FollowUpRequest): Record<string, unknown> {
  const { request_id, status, admitted_run_id, last_error } = message;
  return {
    follow_up_request_id: request_id,
    queued: status === 'pending',
    follow_up_status: status,
    ...(admitted_run_id && { admitted_run_id }),
    ...(last_error && { admission_error: last_error }),
  };
}
