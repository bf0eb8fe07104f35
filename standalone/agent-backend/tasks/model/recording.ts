import type { Conversation } from './conversation.ts';

/** What a recorded model does when it is asked. */
export interface Answer {
  text?: string;
  /** Arguments are text, because a model can also write what is no JSON. */
  calls?: { name: string; arguments: string }[];
  /** An HTTP status in place of an answer. */
  status?: number;
  /** That goes with the status. */
  message?: string;
  /** How long it keeps silent first. */
  afterMs?: number;
  /** The connection ends in the middle of it. */
  isCut?: boolean;
  /** It ends in the middle because the model had no more room. */
  isTooLong?: boolean;
}

type Turn = Answer | ((sent: Conversation) => Answer);

/**
 * The answers to one request, in order. Several in brackets are given to the same messages, one each time
 * that they are sent: first failures, then what the next attempt gets.
 */
export type Turns = (Turn | Turn[])[];

/**
 * What a model said, for one agent or for a team: there by a text that only the messages to this agent
 * hold, and `coordinator` for who makes the plan.
 */
export type Recording = Turns | Record<string, Turns>;

export const say = (text: string): Answer => ({ text });

export const call = (name: string, parameters: object = {}): Answer => ({
  calls: [{ name, arguments: JSON.stringify(parameters) }],
});

export const together = (...answers: Answer[]): Answer => ({
  calls: answers.flatMap(({ calls = [] }) => calls),
});

export const refused = (status: number, message?: string): Answer => ({ status, message });

export const cut = (answer: Answer): Answer => ({ ...answer, isCut: true });

export const slow = (afterMs: number, answer: Answer): Answer => ({ ...answer, afterMs });

export const tooLong = (answer: Answer): Answer => ({ ...answer, isTooLong: true });
