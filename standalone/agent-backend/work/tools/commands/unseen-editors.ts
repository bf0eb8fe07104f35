/** The variables in which users name their editors. */
const USERS_EDITORS = ['GIT_EDITOR', 'GIT_SEQUENCE_EDITOR', 'VISUAL', 'EDITOR'];

/**
 * Git would wait for an editor that nobody sees. These settings keep texts as they are, unless the command itself
 * names an editor. Git runs them in a shell, with the file as the parameter.
 */
const SETTINGS = {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the shell puts them in.
  'core.editor': 'eval "${VISUAL:-${EDITOR:-:}} \\"\\$@\\"" #',
  // For the list of a rebase, Git also takes the editor for messages, unless the user has set another one.
  'sequence.editor': 'eval "$(git var GIT_EDITOR) \\"\\$@\\"" #',
};

/** Returns the environment for a command whose editors nobody would see. */
export function withoutEditors(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const others = Object.entries(environment).filter(([name]) => !USERS_EDITORS.includes(name));
  const count = Number(environment.GIT_CONFIG_COUNT) || 0;
  const settings = Object.entries(SETTINGS).flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${count + index}`, name],
    [`GIT_CONFIG_VALUE_${count + index}`, value],
  ]);
  const GIT_CONFIG_COUNT = String(count + Object.keys(SETTINGS).length);
  return { ...Object.fromEntries([...others, ...settings]), GIT_CONFIG_COUNT };
}
