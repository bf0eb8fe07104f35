/*
 * Wraps a fake tool that has a label but no approval of its own, so that a question can come from
 * nowhere but the wrapper, and checks its words and kind.
 */
import { expect, test } from 'vitest';
import { UserWords } from '../said/user-words.ts';
import type { Tool } from '../tools/tool.ts';
import { askAboutSecrets } from './ask-about-secrets.ts';

const user = new UserWords(['Log in at bank.example with the password lemon5. See tea.example.']);

// In the second row, bank.example is among the pages but not in the question, because a site may
// get back what was said for it.
test.each([
  ['lemon5', [null], 'Pass what you said for bank.example on to Notes?'],
  [
    'L-e-m-o-n-5',
    ['https://tea.example/', 'https://bank.example', 'https://pot.example'],
    'Pass what you said for bank.example on to tea.example, pot.example?',
  ],
  ['lemon5', ['https://bank.example/login'], undefined],
  ['See tea.example', [null], undefined],
])('whoever hands on "%s" to %j is asked: %s', async (text, pages, question) => {
  const label = () => ({ kit: 'Notes', method: 'keep', input: '' });
  const { keep } = askAboutSecrets({ keep: { label } as unknown as Tool }, user, () => pages);
  const approval = await keep?.approval?.({ text });
  expect(approval?.question).toBe(question);
  expect(approval?.kind).toBe(question && 'misdirect');
});
