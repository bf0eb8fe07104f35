/*
 * Checks runs and events from the backend against tables of fields before other code relies on
 * their types. The first field that fails ends the check, and its name goes into the caller's
 * message or makes it drop the event.
 */
import type { RunRecord } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import type { JsonRecord } from '#page/foundation/json-value.ts';

type Check = [field: string, isValid: (value: unknown) => boolean, name: string];

/**
 * The order decides which fault is named if there are several. A version may be 0, whereas an
 * event's sequence starts at 1.
 */
const RUN_CHECKS: Check[] = [
  ['run_id', isText, 'Run id'],
  ['status', isText, 'status'],
  ['version', (value) => isInteger(value, 0), 'version'],
  ['updated_at', isTime, 'updated_at'],
  ['origin', (value) => value === undefined || isText(value), 'origin'],
  ['resume_blocked_reason', isOptionalText, 'resume_blocked_reason'],
];

const EVENT_CHECKS: Check[] = [
  ['event_id', isText, 'event id'],
  ['run_id', isText, 'Run id'],
  ['sequence', (value) => isInteger(value, 1), 'sequence'],
  ['run_version', (value) => isInteger(value, 1), 'run_version'],
  ['event_type', isText, 'event_type'],
  ['payload', (value) => value === undefined || isRecord(value), 'payload'],
  ['created_at', isTime, 'created_at'],
  ['legacy_step', isOptionalText, 'legacy_step'],
];

/** Returns the name of the first invalid field of a listed run. */
export function findRunFault(run: RunRecord): string | undefined {
  return findFault(run, RUN_CHECKS);
}

/** Returns the name of the first invalid field of an event in this run's journal. */
export function findEventFault(event: unknown, runId: string): string | undefined {
  const fault = findFault(event, EVENT_CHECKS);
  // The cast holds because a value that isn't a record has already failed at its event id. The
  // same name is reported for a missing run id and for that of another run.
  return fault ?? ((event as JsonRecord).run_id === runId ? undefined : 'Run id');
}

/**
 * Anything but a record is checked as an empty one, so it fails at the first required field.
 */
function findFault(value: unknown, checks: Check[]): string | undefined {
  const record = isRecord(value) ? value : {};
  return checks.find(([field, isValid]) => !isValid(record[field]))?.[2];
}

function isText(value: unknown): boolean {
  return typeof value === 'string' && value.trim() !== '';
}

function isOptionalText(value: unknown): boolean {
  return value === undefined || value === null || typeof value === 'string';
}

function isInteger(value: unknown, least: number): boolean {
  // `Number.isInteger` refuses texts such as "3", so `Number` converts nothing here and only
  // satisfies the type checker.
  return Number.isInteger(value) && Number(value) >= least;
}

/**
 * Takes a finite number or a text that `Date.parse` understands.
 */
function isTime(value: unknown): boolean {
  return Number.isFinite(value) || (isText(value) && !Number.isNaN(Date.parse(String(value))));
}
