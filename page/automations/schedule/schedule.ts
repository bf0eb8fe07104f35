import { Cron } from 'croner';
import type { LocalSchedule, NewTrigger } from '#api/automations.ts';
import { dayIn, localScheduleOf, nextRun } from '#api/run-times.ts';

export const FREQUENCIES = ['one-time', 'daily', 'weekly', 'monthly'] as const;
export type ScheduleFrequency = (typeof FREQUENCIES)[number];

/** When an automation runs, by the clocks of its time zone. A text is empty until the user chooses a value. */
export interface Schedule {
  frequency: ScheduleFrequency;
  /** For example "Europe/Berlin". */
  timeZone: string;
  hour: string;
  minute: string;
  /** "0" is Sunday. In the order in which they were chosen. */
  weekdays: string[];
  dayOfMonth: string;
  /** Of a one-time run: "yyyy-MM-dd", like `expirationDate`. What was typed, if it isn't a date. */
  date: string;
  expirationDate: string;
  /** After this many failures in a row, the automation is switched off. */
  maxFailures: number | null;
}

type Stored = Pick<NewTrigger, 'custom_cron_expression' | 'config' | 'local_schedule'>;

const DAY_MS = 86_400_000;
const DEFAULT_FAILURES = 5;
const LONGEST_MONTH = 31;

export function newSchedule(now = new Date(), timeZone = ownTimeZone()): Schedule {
  return {
    frequency: 'daily',
    timeZone,
    ...timeIn(timeZone, now),
    weekdays: ['1'],
    dayOfMonth: '1',
    date: dayIn(timeZone, now),
    expirationDate: '',
    maxFailures: DEFAULT_FAILURES,
  };
}

/** The time zone of this computer. */
export function ownTimeZone(): string {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  // Browsers that can't tell use UTC.
  return timeZone === 'Etc/Unknown' ? 'UTC' : timeZone;
}

export function isComplete({ frequency, hour, minute, date, weekdays, dayOfMonth }: Schedule) {
  if (!hour || !minute) return false;
  const asked = { 'one-time': isDay(date), daily: 'any', weekly: weekdays[0], monthly: dayOfMonth };
  return Boolean(asked[frequency]);
}

/** Returns the schedule as the cloud stores it: as it was chosen, and converted to UTC. */
export function writeSchedule(schedule: Schedule, now = new Date()): Required<Stored> {
  const inUtc = toLocalSchedule(inTimeZone('UTC', schedule, now));
  const { cron_expression, time_zone: _, ...dates } = inUtc;
  const { maxFailures } = schedule;
  return {
    custom_cron_expression: cron_expression,
    config: { ...dates, ...(maxFailures !== null && { max_failure_count: maxFailures }) },
    local_schedule: toLocalSchedule(schedule),
  };
}

function toLocalSchedule(schedule: Schedule): LocalSchedule {
  const { frequency, timeZone, hour, minute, date, expirationDate } = schedule;
  const isOnce = frequency === 'one-time';
  return {
    time_zone: timeZone,
    cron_expression: `${Number(minute)} ${Number(hour)} ${daysOf(schedule)}`,
    ...(isOnce && { date }),
    ...(!isOnce && isDay(expirationDate) && { expirationDate }),
  };
}

function daysOf({ frequency, date, weekdays, dayOfMonth }: Schedule): string {
  switch (frequency) {
    case 'one-time': {
      const [, month, day] = date.split('-').map(Number);
      return `${day} ${month} *`;
    }
    case 'daily':
      return '* * *';
    case 'weekly':
      return `* * ${weekdays.join(',')}`;
    case 'monthly':
      return `${dayOfMonth} * *`;
  }
}

/** An expression that the user couldn't have chosen here is shown as daily, at the current time. */
export function readSchedule(stored: Stored, now = new Date()): Schedule {
  const { time_zone, cron_expression, date, expirationDate = '' } = localScheduleOf(stored);
  const { max_failure_count = null } = (stored.config ?? {}) as { max_failure_count?: number };
  const schedule: Schedule = {
    ...newSchedule(now, time_zone),
    ...readExpression(cron_expression, date?.slice(0, 4) ?? String(now.getUTCFullYear())),
    expirationDate,
    maxFailures: stored.config ? max_failure_count : DEFAULT_FAILURES,
  };
  return stored.local_schedule ? schedule : inTimeZone(ownTimeZone(), schedule, now);
}

function readExpression(expression: string, year: string): Partial<Schedule> {
  const parts = expression.split(' ');
  const [minute = '', hour = '', dayOfMonth = '', month = '', weekdays = ''] = parts;
  const time = { hour: twoDigits(toNumber(hour)), minute: twoDigits(toNumber(minute)) };
  const isSet = [dayOfMonth, month, weekdays].map(kindOf).join('');
  switch (parts.length === 5 ? isSet : '') {
    case '---':
      return time;
    case 'xx-': {
      const date = [year, twoDigits(toNumber(month)), twoDigits(toNumber(dayOfMonth))].join('-');
      return isDay(date) ? { ...time, frequency: 'one-time', date } : {};
    }
    case '--x':
      return { ...time, frequency: 'weekly', weekdays: weekdays.split(',') };
    case 'x--':
      return { ...time, frequency: 'monthly', dayOfMonth };
    default:
      return {};
  }
}

/** Every day, chosen days or something else, such as a range. */
function kindOf(part: string): string {
  if (part === '*') return '-';
  return /^\d+(,\d+)*$/.test(part) ? 'x' : '?';
}

/**
 * Returns the same schedule by the clocks of another time zone. A repeating one is converted with the UTC
 * offsets of its next run, so it may be off by an hour once summer time begins or ends.
 */
function inTimeZone(timeZone: string, schedule: Schedule, now: Date): Schedule {
  const { frequency, weekdays, dayOfMonth, date, expirationDate } = schedule;
  const isOnce = frequency === 'one-time';
  const next = isOnce ? atTime(schedule, date) : nextTime(schedule, now);
  const dayThere = dayIn(timeZone, next);
  const shift = (Date.parse(dayThere) - Date.parse(dayIn(schedule.timeZone, next))) / DAY_MS;
  return {
    ...schedule,
    timeZone,
    ...timeIn(timeZone, next),
    weekdays: weekdays.map((day) => String((toNumber(day) + shift + 7) % 7)),
    dayOfMonth: String(Math.min(LONGEST_MONTH, Math.max(1, (toNumber(dayOfMonth) || 1) + shift))),
    date: isOnce ? dayThere : date,
    expirationDate: isDay(expirationDate)
      ? dayIn(timeZone, atTime(schedule, expirationDate))
      : expirationDate,
  };
}

const MOST_PREVIEWED = 5;

/** None when the schedule is over. */
export function nextScheduledRuns(schedule: Schedule, now = new Date()): Date[] {
  if (!isComplete(schedule)) return [];
  const stored = { local_schedule: toLocalSchedule(schedule) };
  const runs: Date[] = [];
  let at = nextRun(stored, now.getTime());
  while (at !== null && runs.length < MOST_PREVIEWED) {
    runs.push(new Date(at));
    at = nextRun(stored, at);
  }
  return runs;
}

/** Returns the next moment at which clocks show the schedule's time. */
function nextTime({ timeZone, hour, minute }: Schedule, now: Date): Date {
  const daily = `${Number(minute)} ${Number(hour)} * * *`;
  return new Cron(daily, { timezone: timeZone }).nextRun(now) as Date;
}

function atTime({ timeZone, hour, minute }: Schedule, day: string): Date {
  const time = [hour, minute].map((part) => twoDigits(Number(part))).join(':');
  return new Cron(`${day}T${time}:00`, { timezone: timeZone }).getOnce() as Date;
}

function timeIn(timeZone: string, moment: Date): Pick<Schedule, 'hour' | 'minute'> {
  const [hour = '', minute = ''] = moment.toLocaleTimeString('sv', { timeZone }).split(':');
  return { hour, minute };
}

/** Whether the text is "yyyy-MM-dd", for a day that exists. */
export function isDay(text: string): boolean {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(text) ? Date.parse(text) : Number.NaN;
  // 31 February would count as a day in March.
  return !Number.isNaN(time) && utcDayOf(new Date(time)) === text;
}

export function utcDayOf(moment: Date): string {
  return moment.toISOString().slice(0, 10);
}

function toNumber(text: string): number {
  return /^\d+$/.test(text) ? Number(text) : 0;
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
