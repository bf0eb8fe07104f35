/*
 * Maps each settings section to a function that imports its module and then calls that module's
 * own loader. Nothing is fetched until such a function is called.
 */
import type { SettingsSections } from '#page/foundation/settings-sections.ts';

/** The code of every section, loaded when it is first shown. */
export const settingsSections: SettingsSections = {
  models: async () => (await import('#page/models/index.ts')).loadModelSettings(),
  'sub-agents': async () => (await import('#page/models/index.ts')).loadSubAgentSettings(),
  skills: async () => (await import('#page/skills/index.ts')).loadSkillsSettings(),
  connectors: async () => (await import('#page/connectors/index.ts')).loadConnectorsSettings(),
  channels: async () => (await import('#page/settings/index.ts')).loadChannelsSettings(),
  // Sections may share a module, as the three about browsers do; the module system evaluates it
  // once, however many of them are opened.
  memory: async () => (await import('#page/memory/index.ts')).loadMemoryCenter(),
  'browser-connections': async () =>
    (await import('#page/browsers/index.ts')).loadBrowserPoolSettings(),
  'browser-plugins': async () =>
    (await import('#page/browsers/index.ts')).loadBrowserPluginsSettings(),
  cookies: async () => (await import('#page/browsers/index.ts')).loadCookiesSettings(),
  settings: async () => (await import('#page/settings/index.ts')).loadGeneralSettings(),
};
