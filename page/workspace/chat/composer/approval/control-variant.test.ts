/*
 * Checks how an interaction request becomes the approval that the bottom box shows: which scopes
 * it offers, which text becomes its title, and how a command is kept apart from the question above
 * it. `build` supplies the required fields and lets a case override them, even the type. The team
 * case calls the builder itself, because it also needs an agent name.
 */
import { expect, test } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import type { InteractionRequest } from '#page/run-engine/chat/index.ts';
import { buildLegacyApprovalVariant } from './control-variant.ts';

const build = (interaction: Partial<InteractionRequest>, fallbackQuestion = '') =>
  buildLegacyApprovalVariant({
    interaction: { interaction_id: 'i', interaction_type: 'approval', ...interaction },
    fallbackQuestion,
    t: translate,
    onApprove() {},
    onReject() {},
  });

// Repeated scopes and the unknown 'planet' are dropped while the order stays. A request without
// scopes still offers 'once'.
test.each([
  [
    ['space', 'once', 'space', 'planet'],
    ['space', 'once'],
  ],
  [['run'], ['run']],
  [undefined, ['once']],
])('the scopes %j offer the choices %j', (allowed_scopes, choices) => {
  expect(build({ allowed_scopes })?.scopes).toEqual(choices);
});

// Question comes first, then the fallback, the title and the translated default. An empty fallback
// counts as none.
test.each<[Partial<InteractionRequest>, string, string]>([
  [{ question: 'Delete it?', title: 'Delete' }, 'An agent asks', 'Delete it?'],
  [{ title: 'Delete' }, 'An agent asks', 'An agent asks'],
  [{ title: 'Delete' }, '', 'Delete'],
  [{}, '', 'Approval required'],
])('the title of the request %j is its most specific text', (interaction, fallback, title) => {
  expect(build(interaction, fallback)?.header?.title).toBe(title);
});

test('what an agent of a team wants to do stands letter for letter below its question', () => {
  // Markdown would alter the underscores, the HTML comment and the `#`. The blank line inside
  // shows that only the first one ends the question.
  const command = 'echo __init__; <!-- ; touch secret.txt ; --> end\n\n# comment';
  const variant = buildLegacyApprovalVariant({
    interaction: {
      ...{ interaction_id: 'i', interaction_type: 'approval' },
      question: `Run this command?\n\n${command}`,
      purpose: 'Prints three words',
    },
    ...{ fallbackQuestion: '', agentName: 'Browser Agent', t: translate },
    onApprove() {},
    onReject() {},
  });
  expect(variant?.header).toMatchObject({
    title: 'Browser Agent: Run this command?',
    purpose: 'Prints three words',
    details: command,
  });
});

test("a question isn't an approval", () => {
  expect(build({ interaction_type: 'question' })).toBeNull();
});
