import type { RunEvent } from '#api/run-stream.ts';

/** What tells an event from the others of its run. */
export type EventNumbers = Pick<
  RunEvent,
  'event_id' | 'project_id' | 'run_id' | 'sequence' | 'run_version'
>;

/** The page knows events of this kind as receipts, which it never shows. */
const LOST = 'execution.event_lost';

/**
 * A power cut can replace part of a journal by NUL bytes, and with it line breaks. Returns the lines of the
 * repaired journal, or null if this one is whole. Readable events keep their sequence numbers, and an empty
 * event takes the place of each lost one.
 */
export function repairJournal(
  lines: string[],
  numbersOf: (sequence: number) => EventNumbers,
): string[] | null {
  if (lines.every((line, index) => readEvent(line)?.sequence === index + 1)) return null;

  const events: RunEvent[] = [];
  let lostAtEnd = 0;
  for (const line of lines) {
    const readable = line.split(/\0+/).flatMap((part) => readEvent(part) ?? []);
    for (const event of readable) {
      // An earlier version may have gone on counting from the number of lines.
      const sequence = Math.max(event.sequence, events.length + 1);
      events[sequence - 1] = { ...event, ...numbersOf(sequence) };
    }
    lostAtEnd = readable.length > 0 ? 0 : lostAtEnd + 1;
  }
  events.length += lostAtEnd;

  let created_at = events.find(Boolean)?.created_at ?? Date.now() / 1000;
  return Array.from(events, (event: RunEvent | undefined, index) => {
    created_at = event?.created_at ?? created_at;
    const lost = { event_type: LOST, payload: {}, created_at, origin: 'local' };
    return JSON.stringify(event ?? { ...numbersOf(index + 1), ...lost });
  });
}

function readEvent(text: string): RunEvent | null {
  try {
    const event = JSON.parse(text);
    return Number.isInteger(event?.sequence) ? event : null;
  } catch {
    return null;
  }
}
