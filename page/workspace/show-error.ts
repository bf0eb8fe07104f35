import { toast } from '#page/kit/components/toaster.tsx';
import { reasonOf } from '#page/run-engine/control/index.ts';

export function showError(error: unknown, otherwise: string): void {
  toast.error(reasonOf(error, otherwise));
}
