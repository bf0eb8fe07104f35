type UserId = number | null;

/** What the session asks of the user's Spaces. */
export interface UserSpaces {
  /** Shows only what belongs to this user; null: to nobody. */
  resetForUser(userId: UserId): void;
  ensureLegacySpace(): unknown;
  hydrateFromServer(userId: number): Promise<unknown>;
}

let spaces: UserSpaces | undefined;

/** The Space store reads the session, so it comes to the session and not the other way round. */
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
