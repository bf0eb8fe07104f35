// Each service's requests stand in one table, by method and path: {query, body, answer}, of which whatever
// is left out isn't sent, or isn't read. Both ends take their types from it, so that a field renamed on
// one side no longer compiles on the other.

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
