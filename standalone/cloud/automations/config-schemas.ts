/*
 * Describes, as data, the settings that each type of automation offers: value rules in the style
 * of JSON Schema, plus keys for widgets, validation and texts. Small helpers build the recurring
 * parts, which are spread into the properties. Most texts are only keys for the page to resolve,
 * while the event names and the Slack notice are worded here through say.
 */
import type { CloudTrigger, TriggerConfigProperty, TriggerConfigSchema } from '#api/automations.ts';
import { say } from '../../texts/index.ts';

/**
 * Shared by webhook and Slack automations. It is built while the module loads, which works only
 * because textsOf is a hoisted function declaration.
 */
const MAX_FAILURES = {
  ...textsOf('base.max_failure_count', 'placeholder', 'notice'),
  'ui:widget': 'number-input',
  anyOf: [{ type: 'integer', minimum: 1, maximum: 100 }, { type: 'null' }],
  default: 5,
};

/** What can be set for each kind of automation. The page has most of the texts. */
export const CONFIG_SCHEMAS: Record<CloudTrigger['trigger_type'], TriggerConfigSchema> = {
  schedule: { properties: {} },
  webhook: {
    properties: {
      body_contains: textsOf('webhook.body_contains', 'placeholder', 'notice'),
      required_headers: {
        ...textsOf('webhook.required_headers', 'placeholder', 'notice'),
        'ui:widget': 'multi-text-input',
      },
      header_match: {
        ...textsOf('webhook.header_match', 'placeholder', 'notice'),
        'ui:validation': 'regex',
        pattern: '^[^:\\s]+:',
      },
      max_failure_count: MAX_FAILURES,
      include_query_params: { ...textsOf('webhook.include_query_params'), ...switchThatIs(true) },
      include_headers: { ...textsOf('webhook.include_headers', 'notice'), ...switchThatIs(false) },
    },
  },
  slack_trigger: {
    required: ['bot_token', 'events'],
    properties: {
      bot_token: {
        ...textsOf('slack.bot_token', 'placeholder', 'notice'),
        ...secret(),
      },
      signing_secret: {
        ...textsOf('slack.signing_secret', 'placeholder', 'notice'),
        ...secret(),
      },
      events: {
        ...textsOf('slack.events', 'notice'),
        'ui:widget': 'multi-select',
        // A getter, so the labels are worded at each read and not once at loading. Copying this
        // object with a spread would fix them at that moment.
        get 'ui:options'() {
          return [
            { label: say('Mentions of the app'), value: 'app_mention' },
            { label: say('Messages'), value: 'message' },
            { label: say('Reactions'), value: 'reaction_added' },
            { label: say('Files'), value: 'file_shared' },
          ];
        },
        default: ['app_mention'],
      },
      channel_id: {
        ...textsOf('slack.channel_id', 'placeholder', 'notice'),
        'ui:widget': 'multi-select',
        'api:GET': 'slack/channels',
      },
      message_filter: {
        ...textsOf('base.message_filter', 'placeholder', 'notice'),
        'ui:validation': 'regex',
      },
      ignore_users: {
        ...textsOf('slack.ignore_users', 'placeholder', 'notice'),
        'ui:widget': 'multi-text-input',
      },
      max_failure_count: MAX_FAILURES,
      ignore_bot_messages: { ...textsOf('slack.ignore_bot_messages'), ...switchThatIs(true) },
    },
  },
};

export function noSlack(): string {
  return say('This cloud service runs on your computer only and is not connected to Slack.');
}

/**
 * Both Slack credentials take their keys from here, so they stay in the same group with the same
 * input.
 */
function secret(): TriggerConfigProperty {
  return { config_group: 'slack', 'api:POST': 'configs', 'ui:widget:type': 'secret' };
}

/**
 * isOn is only the preset state, which the user can change.
 */
function switchThatIs(isOn: boolean): TriggerConfigProperty {
  return { 'ui:widget': 'switch', default: isOn };
}

/**
 * The label is always included, the others only on request. For example, textsOf('slack.events',
 * 'notice') gives 'ui:label' as 'triggers.slack.events.label' and 'ui:notice' as
 * 'triggers.slack.events.notice'.
 */
function textsOf(stem: string, ...others: ('placeholder' | 'notice')[]): TriggerConfigProperty {
  const keys = (['label', ...others] as const).map((name) => [
    `ui:${name}`,
    `triggers.${stem}.${name}`,
  ]);
  return Object.fromEntries(keys);
}
