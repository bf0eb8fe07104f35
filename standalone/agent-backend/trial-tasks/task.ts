import type { ChatRunRequest } from '#api/backend.ts';
import type { Ending } from './chat.ts';
import type { Recording } from './model/recording.ts';

/**
 * Something that a user wants done. Its folder can contain `files`, the folder that the agents work
 * in; `attached`, sent with the first message; and `site`, served as a local web site.
 */
export interface Task {
  /**
   * The user's messages. Each is sent when the previous one has been answered. "{site}" stands for
   * the site's address.
   */
  messages: string[];
  /** Creates more files in the agents' folder, for example because there are many. */
  prepare?(folder: string): Promise<void>;
  /** The user stops the first task as soon as this file exists. */
  stopsAt?: string;
  /** The user's answer to every question. */
  reply?: string;
  request?: Partial<ChatRunRequest>;
  /**
   * Throws if a user wouldn't be satisfied. Must work for any model, however it phrases its answer.
   */
  check(outcome: Outcome): void;
  /** What a sensible model answers, including a few typical mistakes. */
  recording: Recording;
}

export interface Outcome {
  endings: Ending[];
  /** The answer to the last message. */
  answer: string;
  /** The files in the folder afterwards, by path. */
  files: Record<string, string>;
  /** The files in the folder before the task, by path. */
  before: Record<string, string>;
  /** The values of each form that was submitted on the site. */
  submitted: Record<string, string>[];
  /** As reported by the model. */
  tokens: number;
}
