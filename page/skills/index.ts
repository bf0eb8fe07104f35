import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';

export { toSkillDirName } from '#api/skill-names.ts';
export { createSkillsReader } from './skills-at-start.ts';
export { forgetSkills, useSkillCount, useSkillsStore } from './skills-store.ts';

// The workspace needs only the exports above, so the others are loaded with the first screen that uses them.

/** Surrounds every screen that lists skills. */
export const loadSkillsProvider = () => import('./library/skills-provider.tsx');
export const SkillListSidebar = shownWhenLoaded(() => import('./detail/skill-list-sidebar.tsx'));
export const SkillDetailPage = shownWhenLoaded(() => import('./detail/skill-detail-page.tsx'));
export const loadSkillsSettings = () => import('./page/skills-page.tsx');
