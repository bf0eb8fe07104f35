import type { Success } from '#api/requests.ts';

/** Throws the reason of a refusal, so that it is handled like any other failure. */
export async function succeeded<Answer extends Success>(
  request: Promise<Answer>,
): Promise<Exclude<Answer, { success: false }>> {
  const answer = await request;
  if (answer?.success !== true) throw new Error(answer?.error ?? '');
  return answer as Exclude<Answer, { success: false }>;
}
