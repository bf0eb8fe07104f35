import type { RunEvent } from '#api/run-stream.ts';

export const PROJECT = 'project';

/** An event of a run's journal. Missing fields are filled in. */
export type Happening = Pick<RunEvent, 'event_type'> & Partial<RunEvent>;

export function journalOf(runId: string, happenings: readonly Happening[]): RunEvent[] {
  return happenings.map((happening, index) => ({
    event_id: `${runId}-${index + 1}`,
    project_id: PROJECT,
    run_id: runId,
    sequence: index + 1,
    run_version: index + 1,
    payload: {},
    legacy_step: null,
    created_at: 1_766_600_000 + index,
    origin: 'local',
    ...happening,
  }));
}

/** The journal's copy of a chat step. */
export function mirrored<Name extends NonNullable<RunEvent['legacy_step']>>(
  step: Name,
  payload: Record<string, unknown>,
): Happening {
  return { event_type: `legacy.${step}`, legacy_step: step, payload };
}
