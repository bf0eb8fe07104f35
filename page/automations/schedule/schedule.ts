import type { NewTrigger } from '#api/automations.ts';

export const FREQUENCIES = ['one-time', 'daily', 'weekly', 'monthly'] as const;
export type ScheduleFrequency = (typeof FREQUENCIES)[number];

/** When an automation runs, in the user's time zone. A text is empty until the user chooses a value. */
export interface Schedule {
  frequency: ScheduleFrequency;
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

type Stored = Pick<NewTrigger, 'custom_cron_expression' | 'config'>;

type ScheduleConfig = {
  date?: string;
  expirationDate?: string;
  max_failure_count?: number;
};

const DAY_MS = 86_400_000;
const DEFAULT_FAILURES = 5;
const LONGEST_MONTH = 31;

export function newSchedule(now = new Date()): Schedule {
  return {
    frequency: 'daily',
    ...timeOf(now),
    weekdays: ['1'],
    dayOfMonth: '1',
    date: dayOf(now),
    expirationDate: '',
    maxFailures: DEFAULT_FAILURES,
  };
}

export function isComplete({ frequency, hour, minute, date, weekdays, dayOfMonth }: Schedule) {
  if (!hour || !minute) return false;
  const asked = { 'one-time': isDay(date), daily: 'any', weekly: weekdays[0], monthly: dayOfMonth };
  return Boolean(asked[frequency]);
}

/**
 * Returns the schedule as the cloud stores it, in UTC. A repeating one is converted with the UTC offset of
 * its next run, so its local hour shifts when summer time begins or ends.
 */
export function writeSchedule(schedule: Schedule, now = new Date()): Required<Stored> {
  const { frequency, date, expirationDate, maxFailures } = schedule;
  const next = frequency === 'one-time' ? atTime(schedule, readDay(date)) : nextTime(schedule, now);
  const shift = dayShift(next);
  const time = `${next.getUTCMinutes()} ${next.getUTCHours()}`;
  const config: ScheduleConfig = {
    ...(frequency === 'one-time' && { date: utcDayOf(next) }),
    ...(isDay(expirationDate) && {
      expirationDate: utcDayOf(atTime(schedule, readDay(expirationDate))),
    }),
    ...(maxFailures !== null && { max_failure_count: maxFailures }),
  };
  return { custom_cron_expression: `${time} ${daysOf(schedule, next, shift)}`, config };
}

function daysOf(schedule: Schedule, next: Date, shift: number): string {
  const { frequency, weekdays, dayOfMonth } = schedule;
  switch (frequency) {
    case 'one-time':
      return `${next.getUTCDate()} ${next.getUTCMonth() + 1} *`;
    case 'daily':
      return '* * *';
    case 'weekly':
      return `* * ${weekdays.map((day) => shiftWeekday(day, shift)).join(',')}`;
    case 'monthly':
      return `${shiftDayOfMonth(dayOfMonth, shift)} * *`;
  }
}

/** An expression that the user couldn't have chosen here is shown as daily, at the current time. */
export function readSchedule(stored: Stored, now = new Date()): Schedule {
  const start = newSchedule(now);
  const config = (stored.config ?? {}) as ScheduleConfig;
  const parts = stored.custom_cron_expression?.split(' ') ?? [];
  const [minute = '', hour = '', dayOfMonth = '*', month = '*', weekdays = '*'] = parts;
  const next = new Date(now);
  next.setUTCHours(toNumber(hour), toNumber(minute), 0, 0);
  if (next <= now) next.setUTCDate(next.getUTCDate() + 1);
  const shift = -dayShift(next);

  const schedule: Schedule = {
    ...start,
    ...timeOf(next),
    expirationDate: config.expirationDate ? dayOf(atUtcTimeOf(next, config.expirationDate)) : '',
    maxFailures: stored.config ? (config.max_failure_count ?? null) : DEFAULT_FAILURES,
  };
  const isSet = [dayOfMonth, month, weekdays].map(kindOf).join('');
  switch (parts.length === 5 ? isSet : '') {
    case '---':
      return schedule;
    case 'xx-': {
      const year = config.date?.slice(0, 4) ?? String(now.getUTCFullYear());
      const day = [year, twoDigits(toNumber(month)), twoDigits(toNumber(dayOfMonth))].join('-');
      const only = atUtcTimeOf(next, day);
      return { ...schedule, ...timeOf(only), frequency: 'one-time', date: dayOf(only) };
    }
    case '--x': {
      const days = weekdays.split(',').map((day) => shiftWeekday(day, shift));
      return { ...schedule, frequency: 'weekly', weekdays: days };
    }
    case 'x--':
      return {
        ...schedule,
        frequency: 'monthly',
        dayOfMonth: shiftDayOfMonth(dayOfMonth, shift),
      };
    default:
      return { ...schedule, hour: start.hour, minute: start.minute };
  }
}

/** Every day, chosen days or something else, such as a range. */
function kindOf(part: string): string {
  if (part === '*') return '-';
  return /^\d+(,\d+)*$/.test(part) ? 'x' : '?';
}

const MOST_PREVIEWED = 5;

/** The next runs, in local time. None when the schedule is over. */
export function nextScheduledRuns(schedule: Schedule, now = new Date()): Date[] {
  if (!isComplete(schedule)) return [];
  const { frequency, date, weekdays, dayOfMonth, expirationDate } = schedule;
  if (frequency === 'one-time') {
    const only = atTime(schedule, readDay(date));
    return only > now ? [only] : [];
  }
  const isRunDay = (day: Date) =>
    frequency === 'daily' ||
    (frequency === 'weekly'
      ? weekdays.includes(String(day.getDay()))
      : day.getDate() === Number(dayOfMonth));
  const next = nextTime(schedule, now);
  const runs: Date[] = [];
  // Only seven months have a 31st.
  for (let offset = 0; runs.length < MOST_PREVIEWED && offset < 400; offset += 1) {
    const day = new Date(next.getFullYear(), next.getMonth(), next.getDate() + offset);
    if (isDay(expirationDate) && dayOf(day) > expirationDate) break;
    if (isRunDay(day)) runs.push(offset === 0 ? next : atTime(schedule, day));
  }
  return runs;
}

/** Returns the next moment at which local clocks show the schedule's time. */
function nextTime(schedule: Schedule, now: Date): Date {
  const { hour, minute } = schedule;
  const minutes = (Number(hour) - now.getHours()) * 60 + Number(minute) - now.getMinutes();
  if (minutes <= 0) {
    return atTime(schedule, new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1));
  }
  const today = atTime(schedule, now);
  if (today > now) return today;
  // Summer time has just ended, so clocks show this hour a second time.
  const again = new Date(now);
  again.setUTCMinutes(now.getUTCMinutes() + minutes, 0, 0);
  return again;
}

function atTime({ hour, minute }: Schedule, day: Date): Date {
  const moment = new Date(day);
  moment.setHours(Number(hour), Number(minute), 0, 0);
  return moment;
}

/** By how many days the date in UTC is ahead of the local one. */
function dayShift(moment: Date): number {
  const local = Date.UTC(moment.getFullYear(), moment.getMonth(), moment.getDate());
  return Math.floor(moment.getTime() / DAY_MS) - local / DAY_MS;
}

function shiftWeekday(day: string, shift: number): string {
  return String((toNumber(day) + shift + 7) % 7);
}

function shiftDayOfMonth(day: string, shift: number): string {
  return String(Math.min(LONGEST_MONTH, Math.max(1, (toNumber(day) || 1) + shift)));
}

function atUtcTimeOf(time: Date, day: string): Date {
  const moment = new Date(`${day}T00:00:00Z`);
  moment.setUTCHours(time.getUTCHours(), time.getUTCMinutes());
  return moment;
}

function readDay(day: string): Date {
  return new Date(`${day}T00:00:00`);
}

function timeOf(moment: Date): Pick<Schedule, 'hour' | 'minute'> {
  return { hour: twoDigits(moment.getHours()), minute: twoDigits(moment.getMinutes()) };
}

export function dayOf(moment: Date): string {
  const parts = [moment.getMonth() + 1, moment.getDate()].map(twoDigits);
  return [moment.getFullYear(), ...parts].join('-');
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
