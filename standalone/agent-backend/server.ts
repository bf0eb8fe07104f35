import { join } from 'node:path';
import type { BackendRequests } from '#api/backend.ts';
import { Records } from '#disk/records.ts';
import { addRoutes, type Routes } from '../http/routes.ts';
import { createService } from '../http/service.ts';
import { requireAccess } from './access.ts';
import type { Environment } from './environment.ts';
import { connectorRoutes } from './library/connectors.ts';
import { skillRoutes } from './library/skills.ts';
import { Conductor } from './runs/conductor.ts';
import { FollowUps, followUpRoutes } from './runs/follow-ups.ts';
import { runRoutes } from './runs/routes.ts';
import { RunStore } from './runs/run-store.ts';
import { fileRoutes } from './spaces/files.ts';
import { Workspaces, workspaceRoutes } from './spaces/workspaces.ts';
import { versionRoutes } from './versions/routes.ts';
import { Versions } from './versions/versions.ts';
import { ProgressPages } from './work/progress-page.ts';
import { type Script, ScriptedWork } from './work/scripted-work.ts';
import { createWork } from './work/work.ts';

/** A small agent backend: it plans, works in the user's folder, and remembers what happened. */
export function createBackend(environment: Environment) {
  const { capability, home, data, port } = environment;
  const origins = environment.pageOrigins;
  const folder = join(home, 'backend');
  const records = new Records(join(folder, 'records'));
  const runs = new RunStore(records, join(folder, 'runs'));
  const workspaces = new Workspaces(records, data);
  const followUps = new FollowUps(records);
  const pages = new ProgressPages();
  const scripted = new ScriptedWork(
    createWork({
      folderOf: (request) => workspaces.folderOf(request),
      permissionOf: ({ space_id }) => workspaces.profile(space_id ?? '').profile_name,
      address: () => `http://127.0.0.1:${port}`,
      pages,
    }),
  );
  const versions = new Versions(records, workspaces);
  const conductor = new Conductor(runs, async (run) => {
    await versions.beforeRun(run.request, await workspaces.folderOf(run.request));
    try {
      await scripted.work(run);
    } finally {
      await versions.afterRun(run.request);
    }
  });

  const app = createService({
    origins,
    control: environment.isControlled
      ? {
          reset(seed) {
            conductor.endAll();
            scripted.forget();
            runs.forget();
            records.reset(seed as Parameters<Records['reset']>[0]);
          },
          more: { run: (script: Script) => scripted.next(script) },
        }
      : null,
  });
  app.use(requireAccess(origins, capability));
  app.get('/health', (context) => context.json({ status: 'ok' }));
  app.get('/progress/:id', (context) => {
    const html = pages.html(context.req.param('id'));
    return html ? context.html(html) : context.notFound();
  });
  const routes: Routes<BackendRequests, null> = {
    ...runRoutes(conductor, runs, followUps),
    ...followUpRoutes(followUps),
    ...workspaceRoutes(workspaces),
    ...fileRoutes(workspaces, runs, join(folder, 'uploads')),
    ...versionRoutes(versions),
    ...skillRoutes(join(home, 'skills'), records),
    ...connectorRoutes(join(home, 'mcp.json')),
  };
  addRoutes(app, () => null, routes);
  return { app, close: () => records.close() };
}
