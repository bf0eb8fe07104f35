/** The model that a session keeps using, even if the user's default changes. */
export interface ModelSelection {
  modelType: 'custom' | 'local' | 'cloud' | 'codex_subscription';
  cloud_model_type?: string;
  codex_model_type?: string;
  /** Refers to the user's own provider. */
  provider_id?: number;
  model_platform: string;
  model_type: string;
}

/** Whether both name the same model, however it is set up by now. */
export function isSameChoice(one: ModelSelection | null, other: ModelSelection | null): boolean {
  return (
    one?.modelType === other?.modelType &&
    one?.provider_id === other?.provider_id &&
    one?.cloud_model_type === other?.cloud_model_type &&
    one?.codex_model_type === other?.codex_model_type
  );
}
