// Each service has one table of its requests, keyed by method and path. An entry has the types of
// `query`, `body` and `answer`; what is missing isn't sent, or isn't read. Both ends take their
// types from the table, so that a field renamed on one side no longer compiles on the other.
// `repetition.ts` says which requests may be repeated.

export type Query<Table, Name extends keyof Table> = Table[Name] extends { query: infer Given }
  ? Given
  : Record<never, never>;

export type Body<Table, Name extends keyof Table> = Table[Name] extends { body: infer Given }
  ? Given
  : undefined;

export type Answer<Table, Name extends keyof Table> = Table[Name] extends { answer: infer Given }
  ? Given
  : unknown;

/** A refusal, sent with a failure status. */
export interface Refusal {
  detail: string | { code: string; message: string; [more: string]: unknown };
}

/** An answer that is no JSON: the bytes of a file. */
export type Bytes = Uint8Array;

/** Server-sent events, each with one of these as its data. */
export interface EventStream<Event> {
  events?: Event;
}

export interface Success {
  success: boolean;
  error?: string;
}
