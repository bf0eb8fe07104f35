/*
 * Checks that a chosen schedule survives being stored and read back, and that the preview names
 * the times at which it runs. What is stored has two forms: a cron expression in UTC, and a
 * `local_schedule` with the choice in the user's zone. Tests set the second to null to see what
 * the first alone can tell. The TZ variable plays the user's time zone, and it has to be set
 * before dates are made from local times.
 */
import { CronExpressionParser } from 'cron-parser';
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { nextRun } from '#api/run-times.ts';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import {
  isComplete,
  newSchedule,
  nextScheduledRuns,
  readSchedule,
  type Schedule,
  writeSchedule,
} from './schedule.ts';

// Otherwise the time zone of one test would carry over to the next.
afterEach(() => vi.unstubAllEnvs());

/**
 * From ten hours behind UTC to fourteen ahead, with offsets that include half and three quarters
 * of an hour, and with and without summer time.
 */
const ZONES = [
  'Pacific/Honolulu',
  'America/Los_Angeles',
  'America/Bogota',
  'America/St_Johns',
  'Atlantic/Azores',
  'UTC',
  'Europe/Berlin',
  'Africa/Nairobi',
  'Asia/Kolkata',
  'Asia/Kathmandu',
  'Australia/Adelaide',
  'Pacific/Kiritimati',
];

/**
 * Without a limit on failures `config` can be empty, so a case names only what it asks for.
 */
function schedule(change: Partial<Schedule>): Schedule {
  return { ...newSchedule(), maxFailures: null, ...change };
}

// A time can fall on another day in UTC, and the weekday or date must follow. Monday 23:30 in
// Bogota is Tuesday 4:30, so weekday 1 becomes 2. Sunday 1:00 in Nairobi is Saturday 22:00, so 0
// becomes 6, and an expiration on May 1 becomes April 30.
test.each<[string, string, Partial<Schedule>, string, object]>([
  // Two hours ahead of UTC.
  ['Africa/Johannesburg', '2026-04-10', { hour: '14', minute: '37' }, '37 12 * * *', {}],
  // Five hours behind it.
  [
    'America/Bogota',
    '2026-04-10',
    { frequency: 'weekly', hour: '23', minute: '30', weekdays: ['1'] },
    '30 4 * * 2',
    {},
  ],
  [
    'America/Bogota',
    '2026-01-10',
    { frequency: 'one-time', hour: '23', minute: '30', date: '2027-01-31' },
    '30 4 1 2 *',
    { date: '2027-02-01' },
  ],
  [
    'Africa/Nairobi',
    '2026-04-10',
    { frequency: 'weekly', hour: '01', minute: '00', weekdays: ['0', '6'] },
    '0 22 * * 6,5',
    {},
  ],
  [
    'Africa/Nairobi',
    '2026-04-10',
    { hour: '01', minute: '00', expirationDate: '2026-05-01', maxFailures: 3 },
    '0 22 * * *',
    { expirationDate: '2026-04-30', max_failure_count: 3 },
  ],
  // In summer time, though today isn't.
  [
    'Europe/Berlin',
    '2026-01-10',
    { frequency: 'one-time', hour: '10', minute: '00', date: '2026-07-01' },
    '0 8 1 7 *',
    { date: '2026-07-01' },
  ],
])('in %s on %s, %o is kept as "%s"', (zone, today, change, expression, config) => {
  vi.stubEnv('TZ', zone);
  // The text names no zone, so this is noon in the zone set above.
  const now = new Date(`${today}T12:00:00`);
  const chosen = schedule({ date: today, ...change });
  const stored = writeSchedule(chosen, now);
  expect(stored).toMatchObject({ custom_cron_expression: expression });
  expect(stored.config).toEqual(config);
  // Months later, and in the next year, it still says what was chosen.
  const later = new Date(`${today.slice(0, 4)}-12-28T12:00:00`);
  expect(readSchedule(stored, later)).toMatchObject(change);
  // Now the choice has to be worked out from the UTC expression and its config.
  expect(readSchedule({ ...stored, local_schedule: null }, later)).toMatchObject(change);
});

test('a day that doesn’t exist in UTC’s month moves by one for clouds that only know UTC', () => {
  vi.stubEnv('TZ', 'America/Bogota');
  const late = schedule({ frequency: 'monthly', dayOfMonth: '31', hour: '23', minute: '30' });
  const stored = writeSchedule(late);
  // 23:30 in Bogota is 4:30 of the next day in UTC. After the 31st that would be a 32nd, so the
  // expression stays at 31.
  expect(stored.custom_cron_expression).toBe('30 4 31 * *');
  // Reading goes back by one day, from 31 to 30, as it can't tell that the day was held.
  expect(readSchedule({ ...stored, local_schedule: null }).dayOfMonth).toBe('30');
  expect(readSchedule(stored).dayOfMonth).toBe('31');
});

test('what the user could not have chosen is shown as daily', () => {
  vi.stubEnv('TZ', 'UTC');
  const now = new Date('2026-04-10T14:37:00');
  const read = (custom_cron_expression: string) => readSchedule({ custom_cron_expression }, now);
  expect(read('0 0 * * *')).toMatchObject({ frequency: 'daily', hour: '00', minute: '00' });
  // Midnight is expected here, while the two below take their time from `now`. One of those sets
  // both a day of the month and a weekday, and the other has four fields instead of five.
  expect(read('*/5 * * * *')).toMatchObject({ frequency: 'daily', hour: '00', minute: '00' });
  expect(read('0 9 1 * 1')).toMatchObject({ frequency: 'daily', hour: '14', minute: '37' });
  expect(read('0 9 1 *')).toMatchObject({ frequency: 'daily', hour: '14', minute: '37' });
});

// It is Friday, April 10, 14:37, so 10:00 has passed and the first run is on a later day. At most
// five runs are listed, months without a 31st are passed over, and the day of expiration still
// counts.
test.each<[Partial<Schedule>, string[]]>([
  [{ hour: '09', minute: '00' }, ['04-11', '04-12', '04-13', '04-14', '04-15']],
  [{ frequency: 'weekly', weekdays: ['5'] }, ['04-17', '04-24', '05-01', '05-08', '05-15']],
  [{ frequency: 'monthly', dayOfMonth: '31' }, ['05-31', '07-31', '08-31', '10-31', '12-31']],
  [{ hour: '15', expirationDate: '2026-04-11' }, ['04-10', '04-11']],
  [{ expirationDate: '2026-04-10' }, []],
  [{ frequency: 'one-time', date: '2026-04-09' }, []],
  [{ frequency: 'weekly', weekdays: [] }, []],
  [{ hour: '' }, []],
])('%o runs next on %j', (change, days) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const now = new Date('2026-04-10T14:37:00');
  const runs = nextScheduledRuns(schedule({ hour: '10', minute: '00', ...change }), now);
  expect(runs.map((run) => run.toISOString().slice(5, 10))).toEqual(days);
  // A schedule that is over lacks nothing, so it is complete without having runs. One without an
  // hour or a weekday isn't.
  const isOver = 'date' in change || 'expirationDate' in change;
  expect(isComplete(schedule(change))).toBe(days.length > 0 || isOver);
});

/** Just after clocks skipped the time, in Los Angeles and in Berlin. */
const CLOCK_CHANGES = [
  { minute: '45', hours: 1594 },
  { minute: '45', hours: 2089 },
];
/**
 * With minute 45 this asks for 2:45, which the clocks skipped. 1594 hours after the start used
 * below, it is March 8, 10:30 UTC, half an hour after Los Angeles went from 2:00 to 3:00.
 */
const AT_TWO = {
  frequency: 'daily',
  hour: '2',
  weekdays: ['0'],
  dayOfMonth: '2',
  date: '2026-12-31',
};

test('what is chosen on the day before summer time begins keeps its hour', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const now = new Date('2026-03-28T12:00:00');
  const stored = writeSchedule(schedule({ hour: '10', minute: '00' }), now);
  // The next 10:00 is on March 29, when Berlin is two hours ahead of UTC. The offset of the day of
  // choosing, one hour, would give 9.
  expect(stored.custom_cron_expression).toBe('0 8 * * *');
  expect(readSchedule(stored, now)).toMatchObject({ hour: '10', minute: '00' });
});

// The times are in UTC, so they move when the clocks change: 7:00 in Berlin is 6:00 in winter and
// 5:00 in summer. On October 25, 2:00 comes twice in Berlin, and the first one is expected.
test.each<[string, Partial<Schedule>, string, string[]]>([
  ['Europe/Berlin', {}, '2026-03-28', ['03-28 06:00', '03-29 05:00', '03-30 05:00']],
  ['Europe/Berlin', {}, '2026-10-24', ['10-24 05:00', '10-25 06:00', '10-26 06:00']],
  ['Europe/Berlin', { hour: '2' }, '2026-10-25', ['10-25 00:00', '10-26 01:00', '10-27 01:00']],
  [
    'Asia/Shanghai',
    { frequency: 'monthly', dayOfMonth: '1' },
    '2026-02-10',
    ['02-28 23:00', '03-31 23:00', '04-30 23:00'],
  ],
  [
    'America/New_York',
    { frequency: 'monthly', dayOfMonth: '31', hour: '20' },
    '2026-03-10',
    ['04-01 00:00', '06-01 00:00', '08-01 00:00'],
  ],
])('in %s, %o chosen on %s runs at %j', (zone, change, today, times) => {
  vi.stubEnv('TZ', zone);
  const now = new Date(`${today}T00:00:00`);
  const chosen = schedule({ hour: '07', minute: '00', ...change });
  const stored = writeSchedule(chosen, now);
  // Wherever the user is by then.
  vi.stubEnv('TZ', 'Asia/Tokyo');
  // The hours hold only if the zone was stored with the schedule; otherwise 7:00 would now be
  // meant in Tokyo.
  const runs = nextScheduledRuns(readSchedule(stored, now), now);
  expect(runs.slice(0, 3).map((run) => run.toISOString().slice(5, 16).replace('T', ' '))).toEqual(
    times,
  );
});

test.each(ZONES)('in %s an automation runs when the preview says', (zone) => {
  vi.stubEnv('TZ', zone);
  const chosen = fc.record({
    frequency: fc.constantFrom('one-time', 'daily', 'weekly', 'monthly'),
    hour: fc.integer({ min: 0, max: 23 }).map(String),
    minute: fc.integer({ min: 0, max: 59 }).map(String),
    weekdays: fc.uniqueArray(fc.integer({ min: 0, max: 6 }).map(String), { minLength: 1 }),
    dayOfMonth: fc.integer({ min: 1, max: 31 }).map(String),
    date: fc.constantFrom('2026-12-31', '2027-02-28', '2027-07-01'),
  });
  fc.assert(
    fc.property(chosen, fc.integer({ min: 0, max: 365 * 24 }), (change, hours) => {
      // Whole hours over a year, so `now` falls on both sides of each clock change.
      const now = new Date(Date.parse('2026-01-01T00:30:00Z') + hours * 3_600_000);
      const asked = schedule(change as Partial<Schedule>);
      // `inUtc` is what remains for a reader that doesn't know the local schedule.
      const { local_schedule, ...inUtc } = writeSchedule(asked, now);
      const { cron_expression = '', date } = local_schedule ?? {};
      const previewed = nextScheduledRuns(asked, now);
      // An expression has no year: from January 2026, one for February 28, 2027 would be found a
      // year early. The search therefore starts at the chosen day, a millisecond before midnight
      // so that a run at 0:00 still lies ahead.
      const others = CronExpressionParser.parse(cron_expression, {
        currentDate: date ? new Date(`${date}T00:00:00`).getTime() - 1 : now,
        tz: zone,
      });
      for (const run of previewed) expect(others.next().toDate()).toEqual(run);

      // Clouds that only know UTC agree until summer time changes, except about the ends of months.
      const [first] = previewed;
      // An expression in UTC can't follow the clocks, so a first run beyond a change is an hour
      // off. One with a date is still compared, as its offset is that of its own day.
      const isShifted = first?.getTimezoneOffset() !== now.getTimezoneOffset();
      // UTC moves a day by one at most, so 2 to 27 become 1 to 28, which each month has.
      const isInMonth = Number(asked.dayOfMonth) > 1 && Number(asked.dayOfMonth) < 28;
      if (isShifted && !date) return;
      // A date that has passed leaves no first run, and then null is expected.
      if (isInMonth) expect(nextRun(inUtc, now.getTime())).toBe(first?.getTime() ?? null);
    }),
    {
      ...KNOWN_INPUTS,
      numRuns: 100,
      examples: CLOCK_CHANGES.map(({ minute, hours }) => [{ ...AT_TWO, minute }, hours]),
    },
  );
});
