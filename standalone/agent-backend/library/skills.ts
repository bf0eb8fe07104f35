import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import mime from 'mime';
import type {
  BackendRequests,
  SkillConfig,
  SkillFile,
  SkillImport,
  SkillSettings,
  SkillSummary,
  SkillUser,
} from '#api/backend.ts';
import { isInside } from '#disk/inside.ts';
import type { Records } from '#disk/records.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { answerWithFile } from '../../http/files.ts';
import { Refused, type Routes, requiredFile, requiredText } from '../../http/routes.ts';
import { readArchive } from './archive.ts';
import { readSkillHeader, type SkillHeader } from './skill-header.ts';

const MAIN_FILE = 'SKILL.md';

/** The skills on this computer: each a folder with a SKILL.md. */
export class Skills {
  constructor(private readonly folder: string) {}

  async all(): Promise<SkillSummary[]> {
    const entries = await readdir(this.folder, { withFileTypes: true }).catch(() => []);
    const found = await Promise.all(
      entries.map(async ({ name: skillDirName }) => {
        if (skillDirName.startsWith('.')) return [];
        const path = join(this.folder, skillDirName, MAIN_FILE);
        const header = readSkillHeader(await readFile(path, 'utf8').catch(() => ''));
        return header ? [{ ...header, path, skillDirName }] : [];
      }),
    );
    return found.flat();
  }

  /** Its folder; a name that is a path names none. */
  pathOf(name: string): string {
    if (!name || /^\.*$|[\\/]/.test(name)) throw new Refused(422, 'This is no name of a skill');
    return join(this.folder, name);
  }

  async read(name: string): Promise<string> {
    return readFile(join(this.pathOf(name), MAIN_FILE), 'utf8').catch(() => {
      throw new Refused(404, 'Skill not found');
    });
  }

  async write(name: string, content: string): Promise<void> {
    await writeWholeFile(join(this.pathOf(name), MAIN_FILE), content);
  }

  async remove(name: string): Promise<void> {
    if (readSkillHeader(await this.read(name))?.isExample) {
      throw new Refused(409, 'A skill that comes with Quelix stays');
    }
    await rm(this.pathOf(name), { recursive: true });
  }

  async files(name: string): Promise<SkillFile[]> {
    const folder = this.pathOf(name);
    const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => {
      throw new Refused(404, 'Skill not found');
    });
    return Promise.all(
      entries
        .filter((entry) => entry.isFile())
        .map(async (entry) => {
          const path = join(entry.parentPath, entry.name);
          return {
            path: relative(folder, path).replaceAll(sep, '/'),
            size: (await stat(path)).size,
            mimeType: mime.getType(entry.name) ?? 'application/octet-stream',
          };
        }),
    );
  }

  async findFile(name: string, path: string): Promise<string> {
    const folder = await realpath(this.pathOf(name)).catch(() => '');
    const file = await realpath(join(folder, path)).catch(() => '');
    if (!folder || !file || !isInside(folder, file)) throw new Refused(404, 'File not found');
    return file;
  }

  /** Adds the archive's skills. One that exists is told, or replaced when the user chose so. */
  async import(bytes: Uint8Array, replacements: string[] | null): Promise<SkillImport> {
    const packages = findPackages(await readArchive(bytes));
    if (packages.length === 0) {
      return {
        success: false,
        error: 'The archive holds no SKILL.md with a name and a description',
      };
    }
    const conflicts: NonNullable<SkillImport['conflicts']> = [];
    for (const { folderName, header, files } of packages) {
      const target = this.pathOf(folderName);
      const exists = await stat(target).catch(() => null);
      if (exists && !replacements?.includes(folderName)) {
        conflicts.push({ folderName, skillName: header.name });
        continue;
      }
      // Complete before it takes its place, so that no half of a skill is ever found.
      const draft = join(this.folder, `.${randomUUID()}`);
      try {
        for (const [path, content] of files) {
          await mkdir(dirname(join(draft, path)), { recursive: true });
          await writeFile(join(draft, path), content);
        }
        await rm(target, { recursive: true, force: true });
        await rename(draft, target);
      } finally {
        await rm(draft, { recursive: true, force: true });
      }
    }
    // Whoever sends replacements has decided about every conflict.
    return conflicts.length > 0 && replacements === null
      ? { success: false, conflicts }
      : { success: true };
  }
}

interface SkillPackage {
  folderName: string;
  header: SkillHeader;
  /** By their path in the skill's folder. */
  files: [string, Buffer][];
}

/** Each folder of the archive with a SKILL.md of its own; or the archive itself is one. */
function findPackages(archive: Map<string, Buffer>): SkillPackage[] {
  const all = [...archive].filter(([path]) => !path.startsWith('__MACOSX/'));
  return all.flatMap(([path, content]) => {
    if (path !== MAIN_FILE && !path.endsWith(`/${MAIN_FILE}`)) return [];
    const header = readSkillHeader(content.toString());
    if (!header) return [];
    const folder = path.slice(0, -MAIN_FILE.length);
    const files = all
      .filter(([other]) => other.startsWith(folder))
      .map(([other, bytes]): [string, Buffer] => [other.slice(folder.length), bytes]);
    const name = folder.split('/').at(-2) ?? header.name;
    return [{ folderName: toFolderName(name), header, files }];
  });
}

function toFolderName(name: string): string {
  const plain = name.replace(/[\\/*?:"<>|\s]+/g, '-').replace(/-+/g, '-');
  return plain.replace(/^-|-$/g, '').replace(/^\.+$/, '') || 'skill';
}

export function skillRoutes(folder: string, records: Records): Routes<BackendRequests, null> {
  const skills = new Skills(folder);
  const configs = records.table<SkillConfig>('skill_configs');

  /** A user who was known by another id before keeps what was set then. */
  function configOf(user: Partial<SkillUser>): SkillConfig {
    const former = user.legacy_user_id ? configs.get(user.legacy_user_id) : undefined;
    return configs.get(requiredText(user, 'user_id')) ?? former ?? { skills: {} };
  }

  function change(user: Partial<SkillUser>, name: string, settings: SkillSettings | null) {
    const { [name]: _, ...others } = configOf(user).skills;
    const now = settings ? { ...others, [name]: settings } : others;
    configs.put(requiredText(user, 'user_id'), { skills: now });
    return { success: true };
  }

  return {
    'GET /skills': async () => ({ success: true, skills: await skills.all() }),
    'GET /skills/config': ({ query }) => ({ success: true, config: configOf(query) }),
    'POST /skills/config/init': ({ body }) => ({
      success: true,
      config: configs.put(requiredText(body, 'user_id'), configOf(body)),
    }),
    'PUT /skills/config/{name}': ({ parameters, body }) => {
      const { enabled, scope, addedAt, isExample } = body;
      return change(body, parameters.name, { enabled, scope, addedAt, isExample });
    },
    'DELETE /skills/config/{name}': ({ parameters, query }) => change(query, parameters.name, null),
    'POST /skills/import': async ({ body }) => {
      const file = requiredFile(body);
      const replacements = body.get('replacements');
      const chosen = typeof replacements === 'string' ? replacements.split(',') : null;
      return skills
        .import(new Uint8Array(await file.arrayBuffer()), chosen)
        .catch((error: Error) => ({ success: false, error: error.message }));
    },
    'GET /skills/{folder}': async ({ parameters }) => ({
      success: true,
      content: await skills.read(parameters.folder),
    }),
    'POST /skills/{folder}': async ({ parameters, body }) => {
      await skills.write(parameters.folder, requiredText(body, 'content'));
      return { success: true };
    },
    'DELETE /skills/{folder}': async ({ parameters }) => {
      await skills.remove(parameters.folder);
      return { success: true };
    },
    'GET /skills/{folder}/files': async ({ parameters }) => ({
      success: true,
      files: await skills.files(parameters.folder),
    }),
    'GET /skills/{folder}/file': async ({ parameters, query, request }) =>
      answerWithFile(
        request,
        await skills.findFile(parameters.folder, requiredText(query, 'path')),
      ),
  };
}
