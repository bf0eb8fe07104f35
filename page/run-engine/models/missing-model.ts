/** A task can't begin because no model is set up for it. The settings of the models help. */
export class MissingModel extends Error {}

/** Whether that is why something failed. */
export function isForWantOfModel(error: unknown): boolean {
  if (error instanceof MissingModel) return true;
  return error instanceof Error && error.cause !== undefined && isForWantOfModel(error.cause);
}
