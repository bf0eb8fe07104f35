/*
 * These routes let an account manage its automations. A request is checked first, then its record
 * is stored, and then the scheduler is told, because the scheduler works from its own copy of the
 * trigger. Such writes go through one helper, which also stamps the time of the change. That time
 * matters later: when a run is reported as failed, only runs created after it count towards
 * switching the automation off. Whether an automation may be active is decided in one place,
 * shared by creating, updating and activating.
 */
import { randomUUID } from 'node:crypto';
import type { CloudTrigger, NewTrigger } from '#api/automations.ts';
import type { CloudRequests } from '#api/cloud.ts';
import { nextRun } from '#api/run-times.ts';
import { Refused, type Routes, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { Account } from '../accounts.ts';
import type { ownTable } from '../own-table.ts';
import { CONFIG_SCHEMAS, noSlack } from './config-schemas.ts';
import type { Executions } from './executions.ts';
import { findActivationLimit, hasFailedTooOften } from './limits.ts';
import type { Scheduler } from './scheduler.ts';
import { readHeaderMatch } from './webhook-filter.ts';

/**
 * The lookups in triggers take the caller, but executions.of, the scheduler and remove take only a
 * trigger's id. Handlers therefore find the trigger for the caller first and pass on the id they
 * got from it.
 */
interface Parts {
  triggers: ReturnType<typeof ownTable<CloudTrigger>>;
  executions: Executions;
  scheduler: Scheduler;
  remove(triggerId: number): void;
}

export function automationRoutes(parts: Parts): Routes<CloudRequests, Account> {
  const { triggers, executions, scheduler, remove } = parts;

  // Stores the update with a new updated_at and hands the result to the scheduler, which drops its
  // old entry and makes a new one if the trigger is an active schedule. The record is read again
  // at the end because follow can call the scheduler's end callback before it returns.
  function change(caller: Account, id: string, update: Partial<CloudTrigger>): CloudTrigger {
    const updated_at = new Date().toISOString();
    const trigger = triggers.change(caller, id, { ...update, updated_at });
    scheduler.follow(trigger);
    // If the schedule has no further run, the automation has already been switched off.
    return triggers.find(caller, id);
  }

  return {
    'GET /api/v1/trigger/': ({ caller, query }) => {
      // Filtered before paging, so that total counts all matches and not just those on the page.
      const all = triggers
        .of(caller)
        .filter((one) => !query.project_id || one.project_id === query.project_id);
      return { items: pageOf(all, query), total: all.length };
    },
    'POST /api/v1/trigger/': ({ caller, body }) => {
      requiredText(body, 'name');
      requiredText(body, 'project_id');
      checkSchedule(body);
      checkConfig(body);
      const now = new Date().toISOString();
      // The fields after the body override whatever the request sent for them, so a client can't
      // choose the status, the counters or the webhook's address. The trigger starts inactive
      // because the check for obstacles needs the stored record.
      const trigger = triggers.add(caller, {
        ...body,
        status: 'inactive',
        webhook_url: body.trigger_type === 'schedule' ? null : `/v1/webhook/${randomUUID()}`,
        created_at: now,
        updated_at: now,
        last_executed_at: null,
        last_execution_status: null,
        execution_count: 0,
      });
      // An obstacle doesn't make the request fail: the automation is still created, but stays
      // inactive.
      const isHeldBack = findObstacle(trigger, triggers.of(caller)) !== null;
      return isHeldBack ? trigger : change(caller, String(trigger.id), { status: 'active' });
    },
    'GET /api/v1/trigger/{triggerId}': ({ caller, parameters }) =>
      triggers.find(caller, parameters.triggerId),
    'PUT /api/v1/trigger/{triggerId}': ({ caller, parameters, body }) => {
      // The type, the Space and the project are fixed at creation. They are taken out here, so
      // sending them has no effect and causes no error.
      const { trigger_type: _, space_id: _space, project_id: _project, ...sent } = body;
      const { triggerId } = parameters;
      const before = triggers.find(caller, triggerId);
      // Whoever changes the time in UTC only means that one.
      const rest = 'custom_cron_expression' in sent ? { local_schedule: null, ...sent } : sent;
      // An update may hold only some fields, so the schedule is checked as it will be after
      // merging. The type also comes from the stored trigger, as it was removed from the update.
      checkSchedule({ ...before, ...rest });
      checkConfig(rest);
      const changed = change(caller, triggerId, rest);
      // Its last run had switched it off, and now it has another one.
      const isBack = isOver(before) && !findObstacle(changed, triggers.of(caller));
      return isBack ? change(caller, triggerId, { status: 'active' }) : changed;
    },
    'DELETE /api/v1/trigger/{triggerId}': ({ caller, parameters }) => {
      remove(triggers.find(caller, parameters.triggerId).id);
      return {};
    },
    'POST /api/v1/trigger/{triggerId}/activate': ({ caller, parameters }) => {
      const trigger = triggers.find(caller, parameters.triggerId);
      const obstacle = findObstacle(trigger, triggers.of(caller));
      // Unlike creating, which leaves the automation inactive, an explicit request to activate it
      // is refused with the reason.
      if (obstacle) throw new Refused(400, obstacle);
      return change(caller, parameters.triggerId, { status: 'active' });
    },
    'POST /api/v1/trigger/{triggerId}/deactivate': ({ caller, parameters }) =>
      change(caller, parameters.triggerId, { status: 'inactive' }),
    'GET /api/v1/trigger/{triggerId}/executions': ({ caller, parameters, query }) => {
      const { id } = triggers.find(caller, parameters.triggerId);
      const all = executions.of(id);
      return { items: pageOf(all, query), total: all.length };
    },
    'GET /api/v1/trigger/{triggerType}/config': ({ parameters }) => {
      const type = parameters.triggerType as CloudTrigger['trigger_type'];
      // Only the table's own keys count. A plain lookup would also find inherited names such as
      // "constructor".
      if (!Object.hasOwn(CONFIG_SCHEMAS, type)) throw new Refused(404, 'Not found');
      return { schema_: CONFIG_SCHEMAS[type] };
    },
    'PUT /api/v1/execution/{executionId}': ({ caller, parameters, body }) => {
      const execution = executions.report(caller.id, parameters.executionId, body);
      // Searched in the list rather than with find, so that a report is still answered when its
      // automation isn't among the caller's triggers.
      const trigger = triggers.of(caller).find(({ id }) => id === execution.trigger_id);
      if (body.status !== 'failed' || trigger?.status !== 'active') return execution;
      // Changing an automation or switching it on again resets its failures.
      const since = executions.of(trigger.id).filter((one) => one.created_at > trigger.updated_at);
      // With the default limit of 5, the fifth failure in a row since the last change switches the
      // automation off. A completed run in between starts the count again.
      if (hasFailedTooOften(trigger, since)) {
        change(caller, String(trigger.id), { status: 'inactive' });
      }
      return execution;
    },
  };
}

/**
 * Relies on nextRun throwing when the expression can't be read. A valid schedule without a further
 * run passes, since null is not an error here; findObstacle deals with that case.
 */
function checkSchedule(trigger: NewTrigger): void {
  if (trigger.trigger_type !== 'schedule') return;
  try {
    nextRun(trigger, Date.now());
  } catch (error) {
    const reason = (error as Error).message;
    throw new Refused(422, say('The schedule is not valid: {reason}', { reason }));
  }
}

/**
 * An absent or empty pattern is accepted, as findMismatch then doesn't look at the header either.
 */
function checkConfig({ config }: Partial<NewTrigger>): void {
  const match = config?.header_match;
  if (typeof match === 'string' && match && !readHeaderMatch(match)) {
    throw new Refused(422, say('The header pattern is not valid: {pattern}', { pattern: match }));
  }
}

/** Returns why the automation can't be switched on, or null if it can. */
function findObstacle(trigger: CloudTrigger, ofUser: CloudTrigger[]): string | null {
  if (trigger.trigger_type === 'slack_trigger') return noSlack();
  if (isOver(trigger)) return say('This time has passed. Choose a later one.');
  return findActivationLimit(trigger, ofUser);
}

/**
 * Webhook triggers are never over. A schedule is over when its single date has passed or its next
 * run would lie after the expiration date.
 */
function isOver(trigger: CloudTrigger): boolean {
  return trigger.trigger_type === 'schedule' && nextRun(trigger, Date.now()) === null;
}

/**
 * Pages count from 1: page 3 with size 20 starts at item 40 and ends before item 60. A missing,
 * zero or unreadable size becomes 50, and a page below 1 or unreadable becomes the first.
 */
function pageOf<Item>(items: Item[], { page, size }: { page?: string; size?: string }): Item[] {
  const length = Number(size) || 50;
  const start = (Math.max(1, Number(page) || 1) - 1) * length;
  return items.slice(start, start + length);
}
