import { toast } from '#page/kit/components/toaster.tsx';

/** In the service's own words, when it gave any. */
export function reasonOf(error: unknown, otherwise: string): string {
  return (error instanceof Error && error.message) || otherwise;
}

export function tellFailure(error: unknown, otherwise: string): void {
  toast.error(reasonOf(error, otherwise));
}

/** A refusal comes as an ordinary answer. */
export function requireAccepted(answer: { code?: number; text?: string } | null): void {
  if (answer?.code) throw new Error(answer.text);
}
