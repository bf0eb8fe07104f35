/*
 * Answers API requests about automations and their executions from local records. Triggers are
 * reached through a table that takes the caller with its calls, while executions sit in a plain
 * table whose owner is compared here. Edits to a trigger pass through one helper that renews its
 * update time. Both lists are filtered in full before a page is cut, so the totals count all
 * matches.
 */
import { randomUUID } from 'node:crypto';
import type { CloudRequests, CloudTrigger, ExecutionChange, TriggerExecution } from '#api/cloud.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../http/routes.ts';
import type { Account } from './accounts.ts';
import { ownTable } from './settings.ts';

type StoredExecution = TriggerExecution & { trigger_id: number; owner: number };

/** Stores automations. Nothing here runs them. */
export function automationRoutes(records: Records): Routes<CloudRequests, Account> {
  const triggers = ownTable<CloudTrigger>(records, 'triggers');
  const executions = records.table<StoredExecution>('executions');

  // The time is spread last, so an updated_at within the update can't replace it.
  function change(caller: Account, id: string, update: Partial<CloudTrigger>): CloudTrigger {
    return triggers.change(caller, id, { ...update, updated_at: new Date().toISOString() });
  }

  return {
    'GET /api/v1/trigger/': ({ caller, query }) => {
      const all = triggers
        .of(caller)
        .filter((one) => !query.project_id || one.project_id === query.project_id);
      return { items: pageOf(all, query), total: all.length };
    },
    'POST /api/v1/trigger/': ({ caller, body }) => {
      requiredText(body, 'name');
      const now = new Date().toISOString();
      // These fields follow the body, so a request can't choose its own status, address or
      // counters.
      return triggers.add(caller, {
        ...body,
        status: 'inactive',
        webhook_url: body.trigger_type === 'schedule' ? null : `/api/v1/webhook/${randomUUID()}`,
        created_at: now,
        updated_at: now,
        last_executed_at: null,
        last_execution_status: null,
        execution_count: 0,
      });
    },
    'GET /api/v1/trigger/{triggerId}': ({ caller, parameters }) =>
      triggers.find(caller, parameters.triggerId),
    'PUT /api/v1/trigger/{triggerId}': ({ caller, parameters, body }) => {
      // Type, space and project stay as created: they are dropped from the update without an
      // error.
      const { trigger_type: _, space_id: _space, project_id: _project, ...rest } = body;
      return change(caller, parameters.triggerId, rest);
    },
    'DELETE /api/v1/trigger/{triggerId}': ({ caller, parameters }) =>
      triggers.remove(caller, parameters.triggerId),
    'POST /api/v1/trigger/{triggerId}/activate': ({ caller, parameters }) =>
      change(caller, parameters.triggerId, { status: 'active' }),
    'POST /api/v1/trigger/{triggerId}/deactivate': ({ caller, parameters }) =>
      change(caller, parameters.triggerId, { status: 'inactive' }),
    'GET /api/v1/trigger/{triggerId}/executions': ({ caller, parameters, query }) => {
      const { id } = triggers.find(caller, parameters.triggerId);
      const all = executions.all().filter((one) => one.trigger_id === id);
      return { items: pageOf(all, query), total: all.length };
    },
    'PUT /api/v1/execution/{executionId}': ({ caller, parameters, body }) => {
      const execution = executions.get(parameters.executionId);
      // An unknown id gives undefined, which equals no caller's id, so missing and foreign
      // executions get the same 404.
      if (execution?.owner !== caller.id) throw new Refused(404, 'Execution not found');
      return executions.put(execution.id, { ...execution, ...reported(body) });
    },
  };
}

/**
 * Absent fields are left out, not set to undefined, which would overwrite the stored values when
 * spread.
 */
function reported({ status, error_message, duration_seconds }: ExecutionChange) {
  return {
    status,
    ...(error_message !== undefined && { error_message }),
    ...(duration_seconds !== undefined && { duration_seconds }),
  };
}

/**
 * Pages count from 1, and missing or non-numeric values mean page 1 with 50 items. Page 3 of size
 * 20 returns the items at 40 to 59.
 */
function pageOf<Item>(items: Item[], { page, size }: { page?: string; size?: string }): Item[] {
  const length = Number(size) || 50;
  const start = (Math.max(1, Number(page) || 1) - 1) * length;
  return items.slice(start, start + length);
}
