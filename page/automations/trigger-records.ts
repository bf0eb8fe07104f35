import type { CloudTrigger } from '#api/automations.ts';

export const TriggerType = {
  Schedule: 'schedule',
  Webhook: 'webhook',
  Slack: 'slack_trigger',
} as const satisfies Record<string, CloudTrigger['trigger_type']>;
export type TriggerType = CloudTrigger['trigger_type'];

export const TriggerListenerType = { Workforce: 'workforce' } as const;
export const WebhookMethod = { GET: 'GET', POST: 'POST' } as const;
