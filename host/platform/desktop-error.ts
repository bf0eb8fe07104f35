/** A failure the user can do something about. Its message is all that the user gets to see. */
export class DesktopError extends Error {
  override name = 'DesktopError';
}
