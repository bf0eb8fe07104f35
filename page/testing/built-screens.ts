import { readdirSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the tests of a run find the screens that they look at. */
    screens: string;
  }
}

/** All of them are built together, and only if a test asks for one: most of what they load is the same. */
export default async function serveScreens(project: TestProject): Promise<() => void> {
  let building: ReturnType<typeof buildScreens> | undefined;
  project.onTestsRerun(() => {
    building = undefined;
  });
  const server = createServer(async (request, response) => {
    try {
      building ??= buildScreens();
      const file = (await building).get(request.url ?? '');
      response.writeHead(file === undefined ? 404 : 200).end(file);
    } catch (error) {
      response.writeHead(500).end(String(error));
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  project.provide('screens', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  return () => {
    server.close();
    server.closeAllConnections();
  };
}

/** As the application is built. The document of each has the path of its source. */
async function buildScreens(): Promise<Map<string, string | Uint8Array>> {
  const { build } = await import('vite');
  const result = await build({
    logLevel: 'error',
    build: {
      write: false,
      cssCodeSplit: false,
      rolldownOptions: {
        input: readdirSync('page', { recursive: true, encoding: 'utf8' }).filter((file) =>
          /-in-browser\.tsx?$/.test(file),
        ),
        preserveEntrySignatures: 'strict',
      },
    },
  });
  const files = new Map<string, string | Uint8Array>();
  if (!('output' in result)) throw new Error('The build has no single result');
  const styles = result.output
    .filter(({ fileName }) => fileName.endsWith('.css'))
    .map(({ fileName }) => `<link rel="stylesheet" href="/${fileName}">`);
  for (const file of result.output) {
    files.set(`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source);
    if (file.type !== 'chunk' || !file.isEntry) continue;
    const source = file.facadeModuleId?.split('/page/').at(-1);
    const script = `import * as tested from '/${file.fileName}'; Object.assign(window, { tested })`;
    files.set(
      `/${source}`,
      `<!doctype html><meta charset="utf-8"><script type="module">${script}</script>${styles.join('')}<body>`,
    );
  }
  return files;
}
