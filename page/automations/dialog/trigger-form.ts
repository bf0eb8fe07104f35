import type { CloudTrigger, NewTrigger, TriggerConfigSchema } from '#api/automations.ts';
import { getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import {
  isComplete,
  isDay,
  newSchedule,
  nextScheduledRuns,
  readSchedule,
  type Schedule,
  writeSchedule,
} from '../schedule/schedule.ts';
import { TriggerListenerType, TriggerType, WebhookMethod } from '../trigger-records.ts';

type Config = Record<string, unknown>;

/** What the user is entering about an automation. */
export interface TriggerFormData {
  name: string;
  prompt: string;
  startsBy: 'schedule' | 'app';
  /** Stays that of a schedule until an app is chosen. */
  type: TriggerType;
  schedule: Schedule;
  /** The schedule before the user's changes. */
  initialSchedule: Schedule;
  /** The settings of its app. */
  config: Config;
  webhookMethod: string;
  /** Null: no limit. */
  maxPerHour: number | null;
  maxPerDay: number | null;
}

export const MAX_NAME_LENGTH = 100;
export const MAX_PROMPT_LENGTH = 1500;
export const defaultTriggerConfig = (): Config => ({ max_failure_count: 5 });

export function toTriggerFormData(trigger?: CloudTrigger): TriggerFormData {
  const schedule = trigger ? readSchedule(trigger) : newSchedule();
  const type = trigger?.trigger_type ?? TriggerType.Schedule;
  return {
    name: trigger?.name ?? '',
    prompt: trigger?.task_prompt ?? '',
    startsBy: type === TriggerType.Schedule ? 'schedule' : 'app',
    type,
    schedule,
    initialSchedule: schedule,
    config: trigger?.config ?? defaultTriggerConfig(),
    webhookMethod: trigger?.webhook_method || WebhookMethod.POST,
    maxPerHour: trigger?.max_executions_per_hour ?? null,
    maxPerDay: trigger?.max_executions_per_day ?? null,
  };
}

export type FormFault = 'name' | 'prompt' | 'app' | 'schedule' | 'passed';

/** Returns the first thing to correct. */
export function validateTriggerForm(form: TriggerFormData): FormFault | null {
  const { name, prompt, startsBy, type, schedule } = form;
  if (!name.trim()) return 'name';
  if (!prompt.trim()) return 'prompt';
  if (type !== TriggerType.Schedule) return null;
  if (startsBy === 'app') return 'app';
  const { frequency, expirationDate } = schedule;
  const isExpiryWrong = expirationDate !== '' && !isDay(expirationDate) && frequency !== 'one-time';
  if (!isComplete(schedule) || isExpiryWrong) return 'schedule';
  // An automation whose time has passed can still be renamed.
  if (hasInitialSchedule(form)) return null;
  return nextScheduledRuns(schedule).length === 0 ? 'passed' : null;
}

export function hasInitialSchedule({ schedule, initialSchedule }: TriggerFormData): boolean {
  return JSON.stringify(schedule) === JSON.stringify(initialSchedule);
}

export function buildTriggerCreateRequest(
  form: TriggerFormData,
  schema: TriggerConfigSchema | undefined,
  place: { spaceId: string | null; projectId: string },
): NewTrigger {
  const { name, type, prompt, webhookMethod, maxPerHour, maxPerDay } = form;
  const { config, ...times } = timesAndSettings(form, schema);
  return {
    name,
    description: '',
    ...(place.spaceId && { space_id: place.spaceId }),
    trigger_type: type,
    ...times,
    listener_type: TriggerListenerType.Workforce,
    webhook_method: webhookMethod,
    agent_model: '',
    task_prompt: prompt,
    ...(maxPerHour !== null && { max_executions_per_hour: maxPerHour }),
    ...(maxPerDay !== null && { max_executions_per_day: maxPerDay }),
    project_id: place.projectId,
    ...(Object.keys(config).length > 0 && { config }),
  };
}

/** Fields that are left out keep their values, so fields that the user has emptied are sent as empty. */
export function buildTriggerUpdateRequest(
  form: TriggerFormData,
  schema: TriggerConfigSchema | undefined,
  trigger: CloudTrigger,
): Partial<NewTrigger> {
  const { config, ...times } =
    form.type === TriggerType.Schedule && hasInitialSchedule(form)
      ? withLocalTimes(trigger)
      : timesAndSettings(form, schema);
  return {
    name: form.name,
    description: trigger.description,
    ...times,
    listener_type: trigger.listener_type || TriggerListenerType.Workforce,
    webhook_method: form.webhookMethod,
    agent_model: trigger.agent_model ?? '',
    task_prompt: form.prompt,
    ...limit('max_executions_per_hour', form.maxPerHour, trigger),
    ...limit('max_executions_per_day', form.maxPerDay, trigger),
    ...(Object.keys({ ...trigger.config, ...config }).length > 0 && { config }),
  };
}

/** Adds them to an automation from before they were kept, unless it runs at times that the dialog can't show. */
function withLocalTimes(trigger: CloudTrigger) {
  const { custom_cron_expression, config, local_schedule } = trigger;
  const written = writeSchedule(readSchedule(trigger));
  const isShown = written.custom_cron_expression === custom_cron_expression;
  return {
    custom_cron_expression,
    config: config ?? {},
    local_schedule: local_schedule ?? (isShown ? written.local_schedule : null),
  };
}

function limit(
  name: 'max_executions_per_hour' | 'max_executions_per_day',
  value: number | null,
  trigger: CloudTrigger,
): Partial<NewTrigger> {
  return value === null && trigger[name] == null ? {} : { [name]: value };
}

/** The API requires an expression even for automations without a schedule. */
const NO_SCHEDULE = '0 0 * * *';

function timesAndSettings(form: TriggerFormData, schema: TriggerConfigSchema | undefined) {
  if (form.type === TriggerType.Schedule) {
    const { config, ...times } = writeSchedule(form.schedule);
    return { ...times, config: config ?? {} };
  }
  return { custom_cron_expression: NO_SCHEDULE, config: withoutExcluded(form.config, schema) };
}

function withoutExcluded(config: Config, schema: TriggerConfigSchema | undefined): Config {
  const isSent = ([name]: [string, unknown]) => schema?.properties[name]?.exclude !== true;
  return Object.fromEntries(Object.entries(config).filter(isSent));
}

/** The address that starts an automation when it is called. */
export function webhookPublicUrl(path: string): string {
  return `${getCloudBaseUrl()}/api${path}`;
}

/** Whether the service that calls it has yet to be verified. */
export function needsVerification({ status, config }: CloudTrigger): boolean {
  return status === 'pending_verification' && Boolean(config?.authentication_required);
}
