import type { Conversation } from './conversation.ts';

/** What a recorded model answers. */
export interface Answer {
  text?: string;
  /** The arguments are text, because models can also write invalid JSON. */
  calls?: { name: string; arguments: string }[];
  /** An HTTP status to send instead of an answer. */
  status?: number;
  /** The error message that goes with the status. */
  message?: string;
  /** How long the model waits before it answers. */
  afterMs?: number;
  /** How long the model takes for each piece of it. */
  pieceMs?: number;
  /** The connection breaks in the middle of the answer. */
  isCut?: boolean;
  /** The answer is incomplete because it reached the model's limit. */
  isTooLong?: boolean;
}

type Turn = Answer | ((sent: Conversation) => Answer | Promise<Answer>);

/**
 * The answers to one request, in order. Answers in an inner list are for repetitions of the same
 * messages: first the failures, then the answer to the next attempt.
 */
export type Turns = (Turn | Turn[])[];

/**
 * What a model said to one agent, or to a team. For a team, each key is a text that occurs only in
 * the messages to that agent, or `coordinator` for the agent that makes the plan.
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

/** So slow that even a busy machine shows a part of it before it is whole. */
export const gradual = (answer: Answer): Answer => ({ ...answer, pieceMs: 300 });

export const tooLong = (answer: Answer): Answer => ({ ...answer, isTooLong: true });
