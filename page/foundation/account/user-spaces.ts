type UserId = number | null;

/** The part of the Space store that the session needs. */
export interface UserSpaces {
  /** Shows only what belongs to this user, or with null, to nobody. */
  resetForUser(userId: UserId): void;
  ensureLegacySpace(): unknown;
  hydrateFromServer(userId: number): Promise<unknown>;
}

let spaces: UserSpaces | undefined;

/** The Space store imports the session, so the session can't import it in turn. */
export function registerUserSpaces(store: UserSpaces): void {
  spaces = store;
}

export function resetSpacesForUser(userId: UserId): void {
  spaces?.resetForUser(userId);
}

export function syncSpacesForUser(userId: UserId): void {
  if (!spaces) return;
  spaces.resetForUser(userId);
  if (userId === null) {
    spaces.ensureLegacySpace();
    return;
  }
  spaces
    .hydrateFromServer(userId)
    .catch((error) => console.warn('Could not load the Spaces:', error));
}
