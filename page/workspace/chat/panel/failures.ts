import { toast } from '#page/kit/components/toaster.tsx';

/** In the service's own words, when it gave any: a lost connection has only the browser's. */
export function reasonOf(error: unknown, otherwise: string): string {
  const hasWords = error instanceof Error && !(error instanceof TypeError);
  return (hasWords && error.message) || otherwise;
}

export function tellFailure(error: unknown, otherwise: string): void {
  toast.error(reasonOf(error, otherwise));
}

/** A refusal comes as an ordinary answer. */
export function requireAccepted(answer: { code?: number; text?: string } | null): void {
  if (answer?.code) throw new Error(answer.text);
}
