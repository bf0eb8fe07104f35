import type { Success } from '#api/requests.ts';

/** Throws what a refusal says, so that it is treated like any other failure. */
export async function succeeded<Answer extends Success>(
  request: Promise<Answer>,
): Promise<Exclude<Answer, { success: false }>> {
  const answer = await request;
  if (answer?.success !== true) throw new Error(answer?.error ?? '');
  return answer as Exclude<Answer, { success: false }>;
}
