import { openSettingsSection } from '#page/foundation/settings-request.ts';

let requested: string | undefined;

/** Opens the settings at a provider, by its entry in the catalogue. */
export function setUpProvider(entryId: string): void {
  requested = entryId;
  openSettingsSection('models');
}

/** Answers only once: on the next visit, the settings open as usual. */
export function takeRequestedProvider(): string | undefined {
  const entryId = requested;
  requested = undefined;
  return entryId;
}
