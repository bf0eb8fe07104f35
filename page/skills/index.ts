import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';

export { toSkillDirName } from '#api/skill-names.ts';
export { createSkillsReader } from './skills-at-start.ts';
export { forgetSkills, useSkillsStore } from './skills-store.ts';

// The workspace needs only what stands above, so the rest is loaded with the first screen that shows it.

/** Surrounds every screen that lists skills. */
export const loadSkillsProvider = () => import('./library/skills-provider.tsx');
export const SkillListSidebar = shownWhenLoaded(() => import('./detail/skill-list-sidebar.tsx'));
export const SkillDetailPage = shownWhenLoaded(() => import('./detail/skill-detail-page.tsx'));
export const loadSkillsSettings = () => import('./page/skills-page.tsx');
