import type { AccountId } from '#api/user.ts';
import { answerWithFile } from '../../http/files.ts';
import { requiredFile, requiredText } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';
import type { SkillSwitches } from './skill-settings.ts';
import type { Skills } from './skills.ts';

export function skillRoutes(
  skillsOf: (account: AccountId) => Skills,
  switches: SkillSwitches,
): BackendRoutes {
  return {
    'GET /skills': async ({ caller }) => ({ success: true, skills: await skillsOf(caller).all() }),
    'GET /skills/config': ({ query }) => ({ success: true, config: switches.of(query) }),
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
      const file = requiredFile(body);
      const replacements = body.get('replacements');
      const chosen = typeof replacements === 'string' ? replacements.split(',') : null;
      return skillsOf(caller)
        .import(new Uint8Array(await file.arrayBuffer()), chosen)
        .catch((error: Error) => ({ success: false, error: error.message }));
    },
    'GET /skills/{folder}': async ({ parameters, caller }) => ({
      success: true,
      content: await skillsOf(caller).read(parameters.folder),
    }),
    'POST /skills/{folder}': async ({ parameters, body, caller }) => {
      await skillsOf(caller).write(parameters.folder, requiredText(body, 'content'));
      return { success: true };
    },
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
