import { literalPattern } from '#api/literal-pattern.ts';
import type { ChatStep } from '#api/run-stream.ts';
import { secretsIn, speaksOfSecret } from '../secrets/said-secrets.ts';
import { changeTexts } from './change-texts.ts';

const HIDDEN = '•••';

/**
 * Returns the steps without what agents were told in a form, or when they asked for something secret. It is
 * also hidden where they have repeated it.
 */
export function withoutSecretAnswers(steps: ChatStep[]): ChatStep[] {
  const questions = new Map<string, string>();
  const secrets: string[] = [];
  const open = steps.map((step): ChatStep => {
    if (step.step === 'ask') questions.set(step.data.interaction_id, step.data.question);
    if (step.step !== 'human_reply') return step;
    const { interaction_id, reply, content, decision } = step.data;
    const question = questions.get(interaction_id) ?? '';
    const said = { text: reply || content || '', question };
    if (!decision && !speaksOfSecret(said)) return step;
    // As in "Tell me when you are done".
    const isAskedFor = (secret: string) => !question.toLowerCase().includes(secret.toLowerCase());
    secrets.push(...secretsIn(said).filter(isAskedFor));
    return { ...step, data: { interaction_id, decision: { option_id: decision?.option_id } } };
  });
  if (secrets.length === 0) return open;

  const anySecret = new RegExp(`(?<!\\w)(?:${secrets.map(literalPattern).join('|')})(?!\\w)`, 'g');
  const hide = (text: string) => text.replace(anySecret, HIDDEN);
  return open.map((step) => ({ ...step, data: changeTexts(step.data, hide) }) as ChatStep);
}
