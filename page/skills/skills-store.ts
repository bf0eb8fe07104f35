import { useStore } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import { freeSkillName, sanitizeUserIdPart, toSkillDirName } from '#api/skill-names.ts';
import type { SkillSettings, SkillSummary, SkillUser } from '#api/skills.ts';
import { getAuthStore, noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { storageOfRecords } from '#page/foundation/kept-text.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { isLocalBackendAvailable } from '#page/foundation/requests/connection.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  deleteSkillConfig,
  deleteSkillPackage,
  fetchSkill,
  fetchSkillConfig,
  fetchSkills,
  initSkillConfig,
  saveSkillConfig,
  writeSkillFile,
} from './skills-api.ts';

export interface SkillRecord extends SkillSettings {
  id: string;
  name: string;
  description: string;
  filePath: string;
  /** The SKILL.md as last written here; empty for a skill that only the backend knows. */
  fileContent: string;
  skillDirName?: string;
}

export type NewSkill = Omit<SkillRecord, 'id' | 'addedAt' | 'isExample'>;

export interface SkillsStore {
  skills: SkillRecord[];
  /** False until the backend has listed them: an empty list says nothing yet. */
  hasBeenRead: boolean;
  addSkill(skill: NewSkill): Promise<void>;
  /** Takes effect at once, and is undone when it can't be saved. */
  updateSkill(id: string, patch: Partial<SkillRecord>): Promise<void>;
  deleteSkill(id: string): Promise<void>;
  /** Replaces the list with the backend's. */
  syncFromDisk(): Promise<void>;
}

/** Skill settings belong to an account. */
export class SkillSignInRequiredError extends Error {
  override readonly name = 'SkillSignInRequiredError';

  constructor() {
    super('Sign in to save skill settings');
  }
}

const RECORD_NAME = 'skills-storage';
const EVERYWHERE: SkillSettings['scope'] = { isGlobal: true, selectedAgents: [] };

/** Whether a skill is on, and for whom. */
type SkillChoice = Pick<SkillSettings, 'enabled' | 'scope'>;

const choiceOf = ({ enabled, scope }: SkillChoice): SkillChoice => ({ enabled, scope });

/** By the names of the skills. */
const choices = openChoices<SkillChoice, SkillChoice>('skill', {
  async read(name) {
    const user = skillUser();
    const settings = user && (await fetchSkillConfig(user)).config?.skills?.[name];
    return settings || undefined;
  },
  valueOf: choiceOf,
  async save(name, choice) {
    const user = skillUser();
    const skill = getSkillsStore().skills.find((one) => one.name === name);
    if (!user || !skill) throw new Error('The skill is gone');
    await saveSettings(user, { ...skill, ...choice });
    return choice;
  },
  onResumed(_name, error) {
    if (error) toast.error(translate('agents.library-save-failed'));
    getSkillsStore()
      .syncFromDisk()
      .catch(() => {});
  },
});

const skillsStore = createStore<SkillsStore>()(
  persist(
    (set, get) => ({
      skills: [],
      hasBeenRead: false,

      async addSkill(given) {
        const user = skillUser();
        const made = isLocalBackendAvailable() ? await writePackage(given) : undefined;
        const skill: SkillRecord = {
          ...given,
          ...made?.written,
          id: newSkillId(),
          addedAt: Date.now(),
          isExample: false,
        };
        if (made && user) {
          try {
            await saveSettings(user, skill);
          } catch (error) {
            console.warn('[Skills] Failed to update skill config:', error);
            await made.undo();
            throw error;
          }
        }
        if (!isStillUser(user)) return;
        // The list may have been read again meanwhile.
        const isOther = ({ skillDirName }: SkillRecord) =>
          !skillDirName || skillDirName !== skill.skillDirName;
        set(({ skills }) => ({ skills: [skill, ...skills.filter(isOther)] }));
      },

      async updateSkill(id, patch) {
        const before = get().skills.find((skill) => skill.id === id);
        if (!before) return;
        const apply = (change: Partial<SkillRecord>) =>
          set(({ skills }) => ({
            skills: skills.map((one) => (one.id === id ? { ...one, ...change } : one)),
          }));
        apply(patch);
        const shown = get().skills;
        if (!isLocalBackendAvailable() || !(patch.scope || patch.enabled !== undefined)) return;
        try {
          if (!skillUser()) throw new SkillSignInRequiredError();
          // The backend finds the settings by the name in the file, which a patch doesn't change.
          const { isLast } = await choices.choose(
            before.name,
            choiceOf({ ...before, ...patch }),
            choiceOf(before),
          );
          // The list may have been read again before this was saved.
          if (isLast && get().skills !== shown) apply(patch);
          console.log(`[Skills] Updated config for skill: ${before.name}`, patch);
        } catch (error) {
          console.error('[Skills] Failed to update skill config:', error);
          const fields = Object.keys(patch) as (keyof SkillRecord)[];
          apply(Object.fromEntries(fields.map((field) => [field, before[field]])));
          throw error;
        }
      },

      async deleteSkill(id) {
        const skill = get().skills.find((one) => one.id === id);
        if (!skill || skill.isExample) return;
        if (isLocalBackendAvailable()) {
          const user = skillUser();
          if (skill.skillDirName) await deletePackage(skill.skillDirName);
          if (user) {
            await deleteSkillConfig(user, skill.name).catch((error) =>
              console.warn('[Skills] Failed to delete skill config:', error),
            );
          }
        }
        set(({ skills }) => ({ skills: skills.filter((one) => one.id !== id) }));
      },

      async syncFromDisk() {
        if (!isLocalBackendAvailable()) return;
        const user = skillUser();
        const before = get().skills;
        const { success, skills: found } = await fetchSkills();
        if (!success || !found) throw new Error('Failed to load skills');
        const settings = user
          ? await loadSettings(user)
          : new Map<string, Partial<SkillSettings>>();
        if (!user) console.warn('[Skills] No userId available, skipping config load');
        if (!isStillUser(user)) return;

        const known = new Map(before.map((skill) => [skill.skillDirName ?? skill.id, skill]));
        const skills: SkillRecord[] = [];
        for (const summary of found) {
          const earlier = known.get(summary.skillDirName);
          const entry =
            settings.get(summary.name) ?? (user && (await register(user, summary, earlier)));
          skills.push(toRecord(summary, entry, earlier));
        }
        if (!isStillUser(user)) return;
        // Something was added or changed in the meantime, so this list may be outdated.
        if (get().skills !== before) return get().syncFromDisk();
        set({ skills: skills.sort((a, b) => a.name.localeCompare(b.name)), hasBeenRead: true });
      },
    }),
    {
      name: RECORD_NAME,
      storage: createJSONStorage(storageOfRecords),
      partialize: ({ skills }) => ({ skills }),
      merge: (saved, current) => ({ ...current, skills: readSavedSkills(saved) }),
    },
  ),
);

export const getSkillsStore = skillsStore.getState;

/** Keeps the next user from seeing the list, which has this one's settings. */
export function forgetSkills(): void {
  skillsStore.setState({ skills: [], hasBeenRead: false });
}

/**
 * Takes over what another tab has changed: this page would otherwise write its own list over it with its
 * next change. Calling it again changes nothing.
 */
export function followSkillsOfOtherTabs(): void {
  window.addEventListener('storage', takeOverSkills);
}

function takeOverSkills({ key }: StorageEvent): void {
  if (key === null || key === RECORD_NAME) void skillsStore.persist.rehydrate();
}

export function useSkillsStore<Selected>(select: (state: SkillsStore) => Selected): Selected {
  return useStore(skillsStore, select);
}

/** Undefined until the skills are known. */
export function useSkillCount(): number | undefined {
  return useSkillsStore(({ skills, hasBeenRead }) =>
    hasBeenRead || skills.length > 0 ? skills.length : undefined,
  );
}

/** Returns the skill as it will be written: with its text complete, and a name that is free. */
async function preparePackage(given: NewSkill) {
  // Loaded with the first skill that is written: no other screen needs the parser.
  const { completeSkillMarkdown, renameSkillMarkdown } = await import('#api/skill-markdown.ts');
  const { name: wanted, description, text } = completeSkillMarkdown(given.fileContent, given);
  const { skills: others } = await fetchSkills();
  // Not every computer tells folders apart by case.
  const taken = new Set(others.flatMap((one) => [one.name, one.skillDirName]).map(lowerCase));
  const name = freeSkillName(wanted, (one) =>
    [one, toSkillDirName(one)].some((part) => taken.has(lowerCase(part))),
  );
  const fileContent = name === wanted ? text : renameSkillMarkdown(text, name);
  const skillDirName = toSkillDirName(name);
  return { name, description, fileContent, skillDirName, filePath: `${skillDirName}/SKILL.md` };
}

const lowerCase = (text: string) => text.toLowerCase();

/** Writes the SKILL.md. Returns a function that undoes it. */
async function writePackage(given: NewSkill) {
  const hasLeft = noticeLeaving();
  const written = await preparePackage(given);
  const { skillDirName: folder, fileContent } = written;
  // A folder that isn't listed may contain a damaged skill.
  const earlier = await fetchSkill(folder).catch(() => null);
  // The next user must not get the skill.
  if (hasLeft()) throw new SkillSignInRequiredError();
  try {
    const { success } = await writeSkillFile(folder, fileContent);
    if (!success) throw new Error('Failed to write skill package');
  } catch (error) {
    console.warn('[Skills] package write failed:', error);
    throw error;
  }
  return {
    written,
    async undo() {
      const undone = earlier?.content
        ? writeSkillFile(folder, earlier.content)
        : deletePackage(folder);
      await undone.catch((error) =>
        console.warn('[Skills] Failed to roll back skill package:', error),
      );
    },
  };
}

async function deletePackage(folder: string): Promise<void> {
  try {
    const { success } = await deleteSkillPackage(folder);
    if (!success) throw new Error('Failed to delete skill');
  } catch (error) {
    console.warn('[Skills] package delete failed:', error);
    throw error;
  }
}

async function saveSettings(user: SkillUser, skill: SkillRecord): Promise<void> {
  const { name, enabled, scope, addedAt, isExample } = skill;
  const { success } = await saveSkillConfig(user, name, { enabled, scope, addedAt, isExample });
  if (!success) throw new Error('Failed to save skill settings');
}

async function loadSettings(user: SkillUser): Promise<Map<string, Partial<SkillSettings>>> {
  console.log(`[Skills] Initializing config for user: ${user.user_id}`);
  await initSkillConfig(user);
  console.log(`[Skills] Loading config for user: ${user.user_id}`);
  const { success, config } = await fetchSkillConfig(user);
  if (!success || !config) throw new Error('Failed to load skill settings');
  const skills = new Map(Object.entries(config.skills ?? {}));
  console.log(`[Skills] Loaded config with ${skills.size} skills configured`);
  return skills;
}

/** Skills that reached the backend in another way are on until the user turns them off. */
async function register(
  user: SkillUser,
  { name, isExample }: SkillSummary,
  earlier: SkillRecord | undefined,
): Promise<SkillSettings> {
  const addedAt = earlier?.addedAt ?? Date.now();
  const settings = { enabled: true, scope: EVERYWHERE, addedAt, isExample };
  await saveSkillConfig(user, name, settings).catch((error) =>
    console.warn(`[Skills] Failed to register skill ${name} to config:`, error),
  );
  return settings;
}

function toRecord(
  { name, description, path, skillDirName, isExample = false }: SkillSummary,
  settings: Partial<SkillSettings> | null | undefined,
  earlier: SkillRecord | undefined,
): SkillRecord {
  return {
    id: `disk-${skillDirName}`,
    name,
    description,
    filePath: path,
    fileContent: earlier?.fileContent ?? '',
    skillDirName,
    addedAt: settings?.addedAt ?? earlier?.addedAt ?? Date.now(),
    scope: { ...EVERYWHERE, ...settings?.scope },
    enabled: settings?.enabled ?? true,
    isExample,
    // The backend may not have it yet.
    ...choices.find(name),
  };
}

/** The name under which the backend keeps a user's skill settings; null when signed out. */
function skillUser(): SkillUser | null {
  const { user_id, email } = getAuthStore();
  const id = sanitizeUserIdPart(user_id);
  if (!id) return null;
  // Earlier backends knew their users by this name.
  const legacyId = sanitizeUserIdPart(email?.split('@')[0]);
  return { user_id: `user_${id}`, ...(legacyId && { legacy_user_id: legacyId }) };
}

function isStillUser(user: SkillUser | null): boolean {
  return skillUser()?.user_id === user?.user_id;
}

function newSkillId(): string {
  return `skill-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`;
}

/** Leaves out damaged ones, which the next sync with the disk restores. */
function readSavedSkills(saved: unknown): SkillRecord[] {
  const { skills } = (saved ?? {}) as { skills?: unknown };
  if (!Array.isArray(skills)) return [];
  return skills.filter(
    (skill) =>
      typeof skill?.id === 'string' &&
      typeof skill.name === 'string' &&
      skill.scope instanceof Object,
  );
}
