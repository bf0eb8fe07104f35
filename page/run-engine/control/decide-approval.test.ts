/*
 * Checks what submitInteractionDecision does when the backend refuses a decision with 409: the
 * run's journal then settles whether the call resolves or fails.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal } from '#page/testing/services.ts';
import { submitInteractionDecision } from './decide-approval.ts';

let services: RunServices;

beforeEach(() => {
  services = startRunServices();
});

afterEach(() => services.stop());

test.each([
  ['counts when the run went on with it', 'approved', true],
  ['is refused when another one was made', 'rejected', false],
] as const)('a decision that comes too late %s', async (_, made, counts) => {
  services.answer('POST /runs/r/interactions/i/decisions', () => refusal('Too late', 409));
  // The ids must match those submitted below, because the journal is searched by interaction.
  const payload = { interaction_id: 'i', decision: { decision: made, scope: 'once' } };
  services.answer('GET /runs/{runId}/events', {
    events: [{ run_id: 'r', sequence: 1, event_type: 'approval.decided', payload }],
  });
  const deciding = submitInteractionDecision(
    { interaction_id: 'i', interaction_type: 'approval', run_id: 'r' },
    {
      decisionRequestId: 'd',
      decision: { decision: 'approved', scope: 'once' },
      actorId: '7',
    },
  );
  // The submitted decision is approved/once in both cases. A recorded approved/once equals it, so
  // the call resolves; rejected/once differs, so the 409 error comes through.
  if (counts) await deciding;
  else await expect(deciding).rejects.toThrow('Too late');
});
