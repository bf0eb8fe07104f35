import type { Said } from '../../../secrets/secrets-in-messages.ts';
import type { KeptFacts } from '../tools/kept-facts.ts';

interface Answer extends Said {
  /** The id of the task in which it was given. */
  task: string;
}

const ANSWERS = 'answers of the user';

/** Returns what the user has answered to agents in a session. It tells for which site a password was. */
export function answersIn(log: KeptFacts): Answer[] {
  return log.recall<Answer[]>(ANSWERS) ?? [];
}

export function keepAnswer(log: KeptFacts, answer: Answer): void {
  log.remember(ANSWERS, [...answersIn(log), answer]);
}

export function forgetAnswers(log: KeptFacts, task: string): void {
  const others = answersIn(log).filter((answer) => answer.task !== task);
  log.remember(ANSWERS, others);
}
