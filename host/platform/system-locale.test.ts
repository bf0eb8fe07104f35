/*
 * Checks how the Linux locale variables become a language tag, including their precedence and the
 * fallback to en-US. Elsewhere `systemLocale` doesn't read them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { systemLocale } from './system-locale.ts';

afterEach(() => void vi.unstubAllEnvs());

test.runIf(process.platform === 'linux').each([
  [{ LANG: 'de_AT.UTF-8' }, 'de-AT'],
  [{ LANG: 'de_AT.UTF-8', LC_MESSAGES: 'zh_CN' }, 'zh-CN'],
  [{ LANG: 'de_AT.UTF-8', LC_MESSAGES: 'fr_FR', LC_ALL: 'sr_RS.UTF-8@latin' }, 'sr-Latn-RS'],
  [{ LANG: 'ca_ES@valencia' }, 'ca-ES'],
  [{ LANG: 'de_AT.UTF-8', LANGUAGE: 'pt_BR:pt:en' }, 'pt-BR'],
  [{ LANG: 'C.UTF-8' }, 'en-US'],
  [{ LANG: 'de_AT.UTF-8', LC_ALL: 'POSIX', LANGUAGE: 'de' }, 'en-US'],
  [{}, 'en-US'],
])('the language of %o is %s', (settings, tag) => {
  // Removes the machine's own settings first, so that a case sees only the variables it lists.
  for (const name of ['LANG', 'LANGUAGE', 'LC_MESSAGES', 'LC_ALL']) vi.stubEnv(name, undefined);
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  expect(systemLocale()).toBe(tag);
});
