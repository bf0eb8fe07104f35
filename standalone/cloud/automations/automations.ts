/*
 * Connects stored triggers, scheduler, executions, page socket and webhooks into one service.
 * Scheduled runs and accepted webhook calls both end in executions.begin, which offers the run to
 * the owner's pages or records it as missed. Creating the service resumes its schedules at once,
 * so it needs a close, which stops the timers before the records go away.
 */
import type { Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { CloudTrigger } from '#api/automations.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { WEBHOOKS_PATH } from '../access.ts';
import type { Account } from '../accounts.ts';
import { ownTable } from '../own-table.ts';
import type { Frame, SocketService } from '../sockets.ts';
import { unattended } from '../unattended.ts';
import { noSlack } from './config-schemas.ts';
import { Executions, type StoredTrigger } from './executions.ts';
import { findRunLimit } from './limits.ts';
import { automationRoutes } from './routes.ts';
import { Scheduler } from './scheduler.ts';
import { findMismatch, inputOf, type WebhookCall } from './webhook-filter.ts';

/** A call's text becomes part of the task, and browsers give a page little room to keep it. */
const MOST_BYTES = 1024 * 1024;

/**
 * Starts the users' automations by schedule and webhook, and lets the users' pages carry them out.
 */
export function createAutomations(records: Records, findAccount: (frame: Frame) => Account | null) {
  const table = records.table<StoredTrigger>('triggers');
  const executions = new Executions(records, table);
  const scheduler = new Scheduler({
    marks: records.table<number>('schedule_marks'),
    start: (id) => withTrigger(id, (trigger) => executions.begin(trigger)),
    miss: (id, times) => withTrigger(id, (trigger) => executions.missEarlier(trigger, times)),
    end(id) {
      // Stored as inactive, so that resume doesn't pick the schedule up again after a restart.
      withTrigger(id, (trigger) => table.put(id, { ...trigger, status: 'inactive' }));
      scheduler.forget(id);
    },
  });

  // Reads the trigger anew at each callback, so a run uses its current settings, and one that has
  // been deleted is ignored.
  function withTrigger(id: number, act: (trigger: StoredTrigger) => unknown): void {
    const trigger = table.get(id);
    if (trigger) act(trigger);
  }

  // Deleting the executions also cancels the timers of those that no page has taken yet.
  function remove(id: number): void {
    scheduler.forget(id);
    executions.forget(id);
    table.remove(id);
  }

  function resume(): void {
    // This has to precede the scheduler: a run that it starts is pending and untaken too, and
    // would be marked as missed.
    unattended(() => executions.resume())();
    const isFollowed = ({ trigger_type, status }: CloudTrigger) =>
      trigger_type === 'schedule' && status === 'active';
    scheduler.resume(table.all().filter(isFollowed));
  }

  async function answerCall(context: Context): Promise<Response> {
    // Stored addresses lack the /api prefix: a call to /api/v1/webhook/abc is looked up as
    // /v1/webhook/abc.
    const path = `/v1/webhook/${context.req.param('token')}`;
    const trigger = table.all().find(({ webhook_url }) => webhook_url === path);
    if (!trigger) throw new Refused(404, 'No automation has this address');
    if (trigger.trigger_type !== 'webhook') throw new Refused(503, noSlack());
    const { method } = context.req;
    const expected = trigger.webhook_method ?? 'POST';
    if (method !== expected) throw new Refused(405, `This automation takes ${expected} requests`);
    if (trigger.status !== 'active') throw new Refused(409, 'This automation is switched off');
    const call: WebhookCall = {
      method,
      query: context.req.query(),
      headers: context.req.header(),
      text: await context.req.text(),
    };
    const mismatch = findMismatch(trigger, call);
    // A filtered call is answered with 200 and leaves no execution, so it doesn't count towards
    // the limits checked next.
    if (mismatch) return context.json({ status: 'skipped', reason: mismatch });
    const limit = findRunLimit(trigger, executions.of(trigger.id));
    if (limit) throw new Refused(429, limit);
    // begin doesn't wait for the task: pending means a page has time to take it, and missed that
    // none was open or expected back.
    const { id, status } = executions.begin(trigger, inputOf(trigger, call));
    if (status === 'missed') throw new Refused(503, 'Quelix is not open, so nothing was started');
    return context.json({ execution_id: id, status }, 202);
  }

  const socket: SocketService = {
    path: '/api/v1/execution/subscribe',
    subscribe(frame, page) {
      const account = findAccount(frame);
      if (!account) return null;
      // The greeting goes first, because subscribe may send waiting runs immediately.
      page.send({ type: 'connected', session_id: frame.session_id });
      return executions.subscribe(account.id, page);
    },
  };

  resume();
  return {
    socket,
    routes: automationRoutes({
      triggers: ownTable<CloudTrigger>(records, 'triggers'),
      executions,
      scheduler,
      remove,
    }),
    // A session with several automations appears once for each of them.
    sessionsIn: (caller: Account, spaceId: string): string[] =>
      table
        .all()
        .filter(({ owner, space_id }) => owner === caller.id && space_id === spaceId)
        .map(({ project_id }) => project_id),
    /** Call this when the user has deleted the session for good. */
    forgetSession(caller: Account, projectId: string): void {
      for (const { id, owner, project_id } of table.all()) {
        if (owner === caller.id && project_id === projectId) remove(id);
      }
    },
    addWebhooks(app: Hono): void {
      const onError = () => {
        throw new Refused(413, `A call may have at most ${MOST_BYTES} bytes`);
      };
      // All methods are routed here, so that answerCall can refuse a wrong one with a 405 naming
      // the expected method.
      app.all(`${WEBHOOKS_PATH}:token`, bodyLimit({ maxSize: MOST_BYTES, onError }), answerCall);
      app.get('/api/v1/slack/channels', (context) => context.json({ detail: noSlack() }));
    },
    /** Call this when the stored records were replaced. */
    restart(): void {
      // Old timers are stopped before the new records are read. Subscribed pages stay registered
      // and needn't reconnect.
      executions.close();
      scheduler.close();
      resume();
    },
    close(): void {
      executions.close();
      scheduler.close();
    },
  };
}
