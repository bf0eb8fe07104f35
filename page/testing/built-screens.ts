import { readdirSync } from 'node:fs';
import { createServer } from 'node:http';
import { extname, relative } from 'node:path';
import type { TestProject } from 'vitest/node';
import { listenOnLoopback } from '#loopback/listen.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the tests of a run find the screens that they look at. */
    screens: string;
  }
}

const TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css' };

/** All of them are built together, and only if a test asks for one: most of what they load is the same. */
export default async function provideScreens(project: TestProject): Promise<() => void> {
  const screens = await serveScreens(findSources);
  project.onTestsRerun(screens.forget);
  project.provide('screens', screens.address);
  return screens.close;
}

/** `sources` are relative to the page's folder. */
export async function serveScreens(sources: () => string[]) {
  let building: ReturnType<typeof buildScreens> | undefined;
  const server = createServer(async (request, response) => {
    try {
      building ??= buildScreens(sources());
      const file = (await building).get(request.url ?? '');
      const type = TYPES[extname(request.url ?? '')] ?? 'text/html';
      // Their names change with them.
      const caching = type === 'text/html' ? 'no-store' : 'max-age=31536000, immutable';
      response
        .writeHead(file === undefined ? 404 : 200, {
          'Content-Type': type,
          'Cache-Control': caching,
        })
        .end(file);
    } catch (error) {
      response.writeHead(500).end(String(error));
    }
  });
  const port = await listenOnLoopback(server);
  return {
    address: `http://127.0.0.1:${port}`,
    /** They have changed. */
    forget() {
      building = undefined;
    },
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

function findSources(): string[] {
  return readdirSync('page', { recursive: true, encoding: 'utf8' }).filter((file) =>
    /-in-browser\.tsx?$/.test(file),
  );
}

/** As the application is built. The document of each has the path of its source. */
async function buildScreens(input: string[]): Promise<Map<string, string | Uint8Array>> {
  const { build } = await import('vite');
  const result = await build({
    logLevel: 'error',
    build: {
      write: false,
      cssCodeSplit: false,
      rolldownOptions: {
        input,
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
    const { pathname } = new URL(relative('page', file.facadeModuleId ?? ''), 'http://page.test');
    const script = `import * as tested from '/${file.fileName}'; Object.assign(window, { tested })`;
    files.set(
      `${pathname}/`,
      `<!doctype html><meta charset="utf-8"><script type="module">${script}</script>${styles.join('')}<body>`,
    );
  }
  return files;
}
