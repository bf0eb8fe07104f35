import type { InteractionRequest } from './task-types.ts';

interface InteractionOption {
  id: string;
  label: string;
  value?: unknown;
}

/** The backend uses either of two fields for an option's id. */
export function optionsOf({ options }: InteractionRequest): InteractionOption[] {
  return (options ?? []).map((option: InteractionOption & { option_id?: string }) => ({
    ...option,
    id: option.option_id ?? option.id,
  }));
}
