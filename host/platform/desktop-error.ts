/** A failure that the user can do something about: its message is the one sentence that is shown. */
export class DesktopError extends Error {
  override name = 'DesktopError';
}
