import type { CloudTrigger, TriggerExecution } from '#api/automations.ts';

export const TriggerType = {
  Schedule: 'schedule',
  Webhook: 'webhook',
  Slack: 'slack_trigger',
} as const satisfies Record<string, CloudTrigger['trigger_type']>;
export type TriggerType = CloudTrigger['trigger_type'];

export const TriggerStatus = {
  PendingAuth: 'pending_verification',
  Inactive: 'inactive',
  Active: 'active',
} as const satisfies Record<string, CloudTrigger['status']>;
export type TriggerStatus = CloudTrigger['status'];

export const TriggerListenerType = { Workforce: 'workforce' } as const;
export const WebhookMethod = { GET: 'GET', POST: 'POST' } as const;

export const ExecutionStatus = {
  Pending: 'pending',
  Running: 'running',
  Completed: 'completed',
  Failed: 'failed',
  Cancelled: 'cancelled',
  Missed: 'missed',
} as const satisfies Record<string, TriggerExecution['status']>;
export type ExecutionStatus = TriggerExecution['status'];
