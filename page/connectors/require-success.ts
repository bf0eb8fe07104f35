import { requireAccepted } from '#page/foundation/requests/service-response.ts';

/** Throws a refusal. Some come with a status of success, and some of those contain only a reason. */
export function requireSuccess<Given>(answer: Given): Given {
  const { detail } = Object(answer) as { detail?: unknown };
  if (detail) throw new Error(String(detail));
  return requireAccepted(answer);
}
