import type { ChatRunRequest } from '#api/backend.ts';
import type { Ending } from './chat.ts';
import type { Recording } from './model/recording.ts';

/**
 * Something that a user wants done. Beside it lie the files that it is about: `files` is the folder that
 * the agents work in, `attached` goes along with the first message, and `site` is a local web site.
 */
export interface Task {
  /** The user's messages, each sent when the one before is answered; {site} is the site's address. */
  messages: string[];
  /** What the user answers when asked. */
  reply?: string;
  request?: Partial<ChatRunRequest>;
  /** Throws when a user would not be content. It holds for any model, however it words things. */
  check(outcome: Outcome): void;
  /** What a sensible model said to it, and now and then a wrong thing before. */
  recording: Recording;
}

export interface Outcome {
  endings: Ending[];
  /** The last one's words. */
  answer: string;
  /** The files of the folder as they are now, by their paths. */
  files: Record<string, string>;
  /** As they were. */
  before: Record<string, string>;
  /** What the forms of the site were sent. */
  submitted: Record<string, string>[];
  /** That the model counted. */
  tokens: number;
}
