/*
 * Draws the form of a schedule and hands each edit up as a whole new schedule. The picker keeps no
 * copy: a field calls `change` with the part it edits, this is merged over the current schedule,
 * and the result has to come back as a prop. The frequency decides which date and day fields
 * appear, while the time, the failure limit and the preview are there for each of them. Hour,
 * minute and day of the month share a list field that also reads typed numbers.
 */
import { Clock } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { dayIn } from '#api/run-times.ts';
import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import { Tabs, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { ToggleGroup, ToggleGroupItem } from '#page/kit/components/toggle-group.tsx';
import { FoldedSection } from '../folded-section.tsx';
import { NumberInput } from '../number-input.tsx';
import { DateInput } from './date-input.tsx';
import { InputSelect } from './input-select.tsx';
import {
  FREQUENCIES,
  isComplete,
  isDay,
  nextScheduledRuns,
  ownTimeZone,
  type Schedule,
  type ScheduleFrequency,
  twoDigits,
} from './schedule.ts';
import { withLatinDigits } from './written-date.ts';

/**
 * The order matters: a day's index, from 0 for Sunday, is the value that goes into the schedule.
 */
const WEEKDAYS = [
  'sunday',
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
] as const;

interface SchedulePickerProps {
  schedule: Schedule;
  onChange: (schedule: Schedule) => void;
  /** Whether to say what is still missing. */
  showErrors: boolean;
}

/**
 * A field passes on just what it changes and needn't know the rest of the schedule.
 */
type FieldProps = Omit<SchedulePickerProps, 'onChange'> & {
  change: (change: Partial<Schedule>) => void;
};

/** Chooses when an automation runs. */
export function SchedulePicker({ schedule, onChange, showErrors }: SchedulePickerProps) {
  const { t } = useTranslation();
  const { frequency, timeZone, maxFailures } = schedule;
  // Today in the schedule's time zone, which may be another day than it is for the user.
  const today = dayIn(timeZone, new Date());
  // Starts from the schedule of this render, so values that belong together must go into one call;
  // a second call would be built without the first one's change. Switching the frequency replaces
  // nothing else, so a hidden field has its value when it returns.
  const change = (changed: Partial<Schedule>) => onChange({ ...schedule, ...changed });
  const fields = { schedule, change, showErrors };
  // A complete schedule without a coming run is over, by its date or its expiration. Completeness
  // is asked first because an unfinished schedule has no runs either, and it needs another
  // message.
  const isOver = showErrors && isComplete(schedule) && nextScheduledRuns(schedule).length === 0;
  // Covers two cases that the note tells apart: a real day has passed, and anything else counts as
  // missing.
  const isDateWrong = isOver || (showErrors && !isDay(schedule.date));
  return (
    <div className="flex flex-col gap-ds-16">
      <Tabs
        value={frequency}
        onValueChange={(value) => change({ frequency: value as ScheduleFrequency })}
      >
        <TabsList aria-label={t('triggers.schedule-frequency')} className="w-full">
          {FREQUENCIES.map((one) => (
            <TabsTrigger key={one} value={one} className="flex-1">
              {t(`triggers.frequency-${one}`)}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      {frequency === 'one-time' && (
        <DateInput
          title={t('triggers.schedule-date')}
          placeholder={t('triggers.select-date')}
          required
          min={today}
          value={schedule.date}
          state={isDateWrong ? 'error' : undefined}
          note={
            isDateWrong
              ? t(isDay(schedule.date) ? 'triggers.date-passed' : 'triggers.date-required')
              : undefined
          }
          onChange={(date) => change({ date })}
        />
      )}
      {frequency === 'monthly' && <DayOfMonth {...fields} />}
      <TimeOfDay {...fields} />
      {frequency === 'weekly' && <Weekdays {...fields} />}
      {frequency !== 'one-time' && (
        <DateInput
          title={t('triggers.expiration-date')}
          placeholder={t('triggers.select-expiration')}
          optional
          min={today}
          value={schedule.expirationDate}
          state={isOver ? 'error' : undefined}
          note={isOver ? t('triggers.date-passed') : undefined}
          onChange={(expirationDate) => change({ expirationDate })}
        />
      )}
      <NumberInput
        min={1}
        optional
        title={t('triggers.base.max_failure_count.label')}
        placeholder={t('triggers.base.max_failure_count.placeholder')}
        note={t('triggers.base.max_failure_count.notice')}
        value={maxFailures}
        onChange={(changed) => change({ maxFailures: changed })}
      />
      <NextRuns schedule={schedule} />
    </div>
  );
}

/**
 * Built once, since these labels are the same in each language. The days of the month are built
 * while rendering because theirs aren't.
 */
const HOURS = numbersTo(23);
const MINUTES = numbersTo(59);

function numbersTo(last: number) {
  // One more than `last`, as the list begins with 0: 23 gives 24 hours.
  return Array.from({ length: last + 1 }, (_, number) => {
    const value = twoDigits(number);
    return { value, label: value };
  });
}

/**
 * Compares numbers, not texts, so "7" and "07" find the same option. The result is the option's
 * own value, or null if no option has the number, such as 24 among the hours.
 */
function readNumber(typed: string, options: { value: string }[]): string | null {
  // Must come before the test, since `\d` matches only the digits 0 to 9.
  const text = withLatinDigits(typed);
  if (!/^\d+$/.test(text)) return null;
  return options.find(({ value }) => Number(value) === Number(text))?.value ?? null;
}

function TimeOfDay({ schedule, change, showErrors }: FieldProps) {
  const { t } = useTranslation();
  // The hour is meant in this zone, so the zone's name stands below it if the user's own is
  // another.
  const { timeZone } = schedule;
  const look = (value: string) => ({
    placeholder: '00',
    leadingIcon: <Clock aria-hidden className="size-icon-md" />,
    state: showErrors && !value ? ('error' as const) : undefined,
  });
  return (
    <div className="flex gap-ds-12">
      <InputSelect
        title={t('triggers.schedule-hour')}
        value={schedule.hour}
        options={HOURS}
        readText={(text) => readNumber(text, HOURS)}
        note={timeZone === ownTimeZone() ? undefined : nameOf(timeZone)}
        onChange={(hour) => change({ hour })}
        {...look(schedule.hour)}
      />
      <InputSelect
        title={t('triggers.schedule-minute')}
        value={schedule.minute}
        options={MINUTES}
        readText={(text) => readNumber(text, MINUTES)}
        onChange={(minute) => change({ minute })}
        {...look(schedule.minute)}
      />
    </div>
  );
}

/** For example "Central European Time". */
function nameOf(timeZone: string): string | undefined {
  // A date can't be formatted as its zone alone, so the name is picked out of the parts below.
  const format = new Intl.DateTimeFormat(languageOfTexts(), {
    timeZone,
    timeZoneName: 'longGeneric',
  });
  return format.formatToParts().find(({ type }) => type === 'timeZoneName')?.value;
}

/**
 * The English rules go by how the number is spoken: 1, 21 and 31 are `one`, 2 and 22 are `two`, 3
 * and 23 are `few`. The others, 11 to 13 among them, are `other`.
 */
const ORDINALS = new Intl.PluralRules('en-US', { type: 'ordinal' });
/**
 * `other` has no entry here; its "th" is filled in where the label is built.
 */
const SUFFIXES: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' };

function daysOfMonth() {
  const isEnglish = languageOfTexts().startsWith('en');
  return Array.from({ length: 31 }, (_, index) => {
    const day = index + 1;
    const suffix = isEnglish ? (SUFFIXES[ORDINALS.select(day)] ?? 'th') : '';
    return { value: String(day), label: `${day}${suffix}` };
  });
}

/**
 * An arrow key puts a label such as "21st" into the field, and the commit reads it back from
 * there. The suffix must therefore go before the number is read: "21st" becomes "21", which is the
 * option's value.
 */
function DayOfMonth({ schedule, change, showErrors }: FieldProps) {
  const { t } = useTranslation();
  const days = daysOfMonth();
  return (
    <InputSelect
      title={t('triggers.schedule-day-of-month')}
      placeholder={t('triggers.select-day')}
      note={t('triggers.schedule-day-of-month-note')}
      value={schedule.dayOfMonth}
      options={days}
      readText={(text) => readNumber(text.replace(/(st|nd|rd|th)$/, ''), days)}
      state={showErrors && !schedule.dayOfMonth ? 'error' : undefined}
      onChange={(dayOfMonth) => change({ dayOfMonth })}
    />
  );
}

/**
 * Leaves `showErrors` aside: a change that would take away the last day isn't passed on, so the
 * user can't empty this field.
 */
function Weekdays({ schedule, change }: FieldProps) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-bold text-ds-text-meta">{t('triggers.schedule-weekdays')} *</span>
      <ToggleGroup
        type="multiple"
        aria-label={t('triggers.schedule-weekdays')}
        value={schedule.weekdays}
        // At least one day must stay selected.
        onValueChange={(weekdays: string[]) => weekdays.length > 0 && change({ weekdays })}
        className="w-full"
      >
        {WEEKDAYS.map((day, index) => (
          <ToggleGroupItem
            key={day}
            value={String(index)}
            className="flex-auto border border-ds-hairline-default-default"
          >
            {t(`triggers.weekday-${day}`)}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
    </div>
  );
}

/**
 * The zone is written as well, because the times are in the schedule's zone and not always in the
 * reader's.
 */
const RUN_FORMAT: Intl.DateTimeFormatOptions = {
  month: 'long',
  day: 'numeric',
  year: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  timeZoneName: 'short',
};

function NextRuns({ schedule }: { schedule: Schedule }) {
  const { t } = useTranslation();
  const { timeZone } = schedule;
  // Worked out again only for another schedule object, so the list doesn't move on while time
  // passes. It relies on `change` making a new object for each edit.
  const runs = useMemo(() => nextScheduledRuns(schedule), [schedule]);
  return (
    <FoldedSection title={t('triggers.preview-scheduled-times')}>
      <ol className="flex flex-col gap-ds-6">
        {runs.map((run, index) => (
          <li key={run.getTime()} className="flex gap-ds-12">
            <span aria-hidden className="text-ds-ink-muted-default tabular-nums">
              {twoDigits(index + 1)}
            </span>
            <bdi>{run.toLocaleString(languageOfTexts(), { ...RUN_FORMAT, timeZone })}</bdi>
          </li>
        ))}
      </ol>
    </FoldedSection>
  );
}
