/**
 * Gives each failed load of a project's history a code, so callers can tell the failures apart
 * without reading the message.
 */
export type HydrationErrorCode =
  /** The backend's answer breaks the protocol. */
  | 'invalid_response'
  | 'limit_exceeded'
  | 'cloud_restore_pending'
  | 'replacement_busy'
  | 'replacement_invalidated';

export class HydrationError extends Error {
  override readonly name = 'ProjectEventStoreHydrationError';

  constructor(
    readonly code: HydrationErrorCode,
    message: string,
  ) {
    super(message);
  }
}
