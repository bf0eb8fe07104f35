import { answerWithFile } from '../../http/files.ts';
import { requiredFile, requiredText } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';
import type { SkillSwitches } from './skill-settings.ts';
import type { Skills } from './skills.ts';

export function skillRoutes(skills: Skills, switches: SkillSwitches): BackendRoutes {
  return {
    'GET /skills': async () => ({ success: true, skills: await skills.all() }),
    'GET /skills/config': ({ query }) => ({ success: true, config: switches.of(query) }),
    'POST /skills/config/init': async ({ body }) => {
      requiredText(body, 'user_id');
      return { success: true, config: switches.begin(body, await skills.all()) };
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
