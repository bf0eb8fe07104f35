import type { AccountId } from '#api/user.ts';
import { answerWithFile } from '../../http/files.ts';
import { requiredFile, requiredText } from '../../http/routes.ts';
import { sayDiskFailure } from '../../texts/disk-failures.ts';
import type { BackendRoutes } from '../account.ts';
import type { SkillSwitches } from './skill-settings.ts';
import type { Skills } from './skills.ts';

export function skillRoutes(
  skillsOf: (account: AccountId) => Skills,
  switches: SkillSwitches,
): BackendRoutes {
  async function read(folder: string, caller: AccountId) {
    return { success: true, content: await skillsOf(caller).read(folder) };
  }
  async function write(folder: string, body: { content: string }, caller: AccountId) {
    await skillsOf(caller).write(folder, requiredText(body, 'content'));
    return { success: true };
  }
  return {
    'GET /skills': async ({ caller }) => ({ success: true, skills: await skillsOf(caller).all() }),
    'GET /skills/config': async ({ query, caller }) =>
      // The text of a skill called "config" has the same address, but belongs to no user.
      query.user_id
        ? { success: true, config: switches.of(query) }
        : Response.json(await read('config', caller)),
    'POST /skills/config/init': async ({ body, caller }) => {
      requiredText(body, 'user_id');
      return { success: true, config: switches.begin(body, await skillsOf(caller).all()) };
    },
    'PUT /skills/config/{name}': ({ parameters, body }) => {
      const { enabled, scope, addedAt, isExample } = body;
      switches.change(body, parameters.name, { enabled, scope, addedAt, isExample });
      return { success: true };
    },
    'DELETE /skills/config/{name}': ({ parameters, query }) => {
      switches.change(query, parameters.name, null);
      return { success: true };
    },
    'POST /skills/import': async ({ body, caller }) => {
      // No archive, but the text of a skill called "import".
      if (!(body instanceof FormData)) return write('import', body, caller);
      const file = requiredFile(body);
      const replacements = body.get('replacements');
      const chosen = typeof replacements === 'string' ? replacements.split(',') : null;
      return skillsOf(caller)
        .import(new Uint8Array(await file.arrayBuffer()), chosen)
        .catch((error: Error) => ({
          success: false,
          error: sayDiskFailure(error) ?? error.message,
        }));
    },
    'GET /skills/{folder}': ({ parameters, caller }) => read(parameters.folder, caller),
    'POST /skills/{folder}': ({ parameters, body, caller }) =>
      write(parameters.folder, body, caller),
    'DELETE /skills/{folder}': async ({ parameters, caller }) => {
      await skillsOf(caller).remove(parameters.folder);
      return { success: true };
    },
    'GET /skills/{folder}/files': async ({ parameters, caller }) => ({
      success: true,
      files: await skillsOf(caller).files(parameters.folder),
    }),
    'GET /skills/{folder}/file': async ({ parameters, query, request, caller }) =>
      answerWithFile(
        request,
        await skillsOf(caller).findFile(parameters.folder, requiredText(query, 'path')),
      ),
  };
}
