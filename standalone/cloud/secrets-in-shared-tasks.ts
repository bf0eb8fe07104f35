import { literalPattern } from '#api/literal-pattern.ts';
import type { ChatStep, StepData } from '#api/run-stream.ts';
import {
  isCalledSecret,
  namedSecretsIn,
  secretsIn,
  speaksOfSecret,
} from '../secrets/secrets-in-messages.ts';

const HIDDEN = '•••';
/** Letters of languages that are written without spaces don't belong to the word beside them. */
const IN_WORD = '(?![\\p{sc=Han}\\p{sc=Hiragana}\\p{sc=Katakana}\\p{sc=Hangul}ー])[\\p{L}\\d_]';

/** Returns the steps without what agents were told in a form, or when they asked for something secret. */
export function withoutSecretAnswers(steps: ChatStep[]): ChatStep[] {
  const questions = questionsIn(steps);
  return steps.map((step): ChatStep => {
    if (step.step !== 'human_reply' || !isSecret(step.data, questions)) return step;
    const { interaction_id, decision } = step.data;
    return { ...step, data: { interaction_id, decision: { option_id: decision?.option_id } } };
  });
}

/**
 * Returns a function that hides the secrets of a task in a text: those of the user's `messages` and answers, and what
 * agents typed into fields for them.
 */
export function hideSecrets(steps: ChatStep[], messages: string[] = []): (text: string) => string {
  const questions = questionsIn(steps);
  const inSteps = steps.flatMap((step) => {
    if (step.step === 'confirmed') return namedSecretsIn(step.data.question);
    if (step.step === 'activate_toolkit') return typedSecretIn(step.data);
    return step.step === 'human_reply' ? secretsInReply(step.data, questions) : [];
  });
  const secrets = [...new Set([...messages.flatMap(namedSecretsIn), ...inSteps])];
  if (secrets.length === 0) return (text) => text;
  // One may contain another.
  const longestFirst = secrets.sort((one, other) => other.length - one.length);
  const any = longestFirst.map(literalPattern).join('|');
  const anySecret = new RegExp(`(?<!${IN_WORD})(?:${any})(?!${IN_WORD})`, 'gu');
  return (text) => text.replace(anySecret, HIDDEN);
}

/** By the ids by which answers name them. */
function questionsIn(steps: ChatStep[]): Map<string, string> {
  const asked = steps.flatMap(({ step, data }) => (step === 'ask' ? [data] : []));
  return new Map(asked.map(({ interaction_id, question }) => [interaction_id, question]));
}

type Reply = StepData['human_reply'];

function readReply({ interaction_id, reply, content }: Reply, questions: Map<string, string>) {
  return { text: reply || content || '', question: questions.get(interaction_id) ?? '' };
}

function isSecret(reply: Reply, questions: Map<string, string>): boolean {
  return reply.decision !== undefined || speaksOfSecret(readReply(reply, questions));
}

function secretsInReply(reply: Reply, questions: Map<string, string>): string[] {
  const said = readReply(reply, questions);
  // As in "Tell me when you are done".
  const isAskedFor = (secret: string) =>
    !said.question.toLowerCase().includes(secret.toLowerCase());
  return secretsIn(said).filter(isAskedFor);
}

/** What is typed follows the name of its field. */
function typedSecretIn({ method_name, message }: StepData['activate_toolkit']): string[] {
  const [, field = '', text = ''] = /^(.*?): (.+)$/s.exec(message) ?? [];
  return method_name === 'type' && isCalledSecret(field) ? [text.trim()] : [];
}
