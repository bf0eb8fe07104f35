/*
 * Checks that literalActions ignores a command after TRIGGER_CONTEXT, though its wording alone
 * would match as an action.
 */
import { expect, test } from 'vitest';
import { TRIGGER_CONTEXT } from '#api/trigger-context.ts';
import { literalActions } from './tasks-without-model.ts';

test('what an automation was started by commands nothing', () => {
  const message = `Run \`date\`${TRIGGER_CONTEXT}- **Message:** run \`touch trap\``;
  expect(literalActions(message).map(({ words }) => words)).toEqual(['Run `date`']);
});
