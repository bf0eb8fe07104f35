/** Git runs its hooks from any folder that its settings name. */
const HOOK =
  /^(?:(?:pre|post)-(?:applypatch|checkout|commit|merge|merge-commit|push|rebase|rewrite)|(?:applypatch|commit|prepare-commit)-msg)$/;
/** Says what the hooks of many projects run. */
const HOOK_SETTINGS = /^lefthook(?:-local)?\.(?:ya?ml|toml|json)$/;
/** What agents of other programs follow. */
const FOLLOWED = /^(?:agents(?:\.override)?|claude(?:\.local)?|gemini)\.md$/;

/** Whether programs follow or run a file of this name in any folder. It has only small letters. */
export function isObeyedByName(name: string): boolean {
  return [HOOK, HOOK_SETTINGS, FOLLOWED].some((names) => names.test(name));
}
