/*
 * Answers any link address with the same built HTML page, without checking the id, and serves the
 * assets that the page loads. The HTML is read anew for each request, so a new build shows without
 * a restart.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Hono } from 'hono';
import { isInside } from '#disk/inside.ts';
import { answerWithFile } from '../../http/files.ts';
import { Refused } from '../../http/routes.ts';
import { ASSETS_PATH, REMOTE_PAGE_PATH } from '../access.ts';

const HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Cache-Control': 'no-cache',
  'Content-Security-Policy': "frame-ancestors 'none'",
  'Referrer-Policy': 'no-referrer',
  'X-Content-Type-Options': 'nosniff',
};

/**
 * Serves the application's page for links. The page finds its services at the address that it came
 * from.
 */
export function addRemotePage(app: Hono, folder: string): void {
  app.get(`${REMOTE_PAGE_PATH}:sessionId`, async () => {
    const html = await readFile(join(folder, 'index.html'), 'utf8').catch(() => {
      throw new Refused(503, 'The page has not been built');
    });
    const settings =
      '<script>globalThis.quelixSettings = { cloudBaseUrl: location.origin };</script>';
    // Placed right after the opening tag, so the settings exist before any later script of the
    // page runs.
    return new Response(html.replace('<head>', `<head>${settings}`), { headers: HEADERS });
  });
  app.get(`${ASSETS_PATH}:name`, async ({ req }) => {
    const file = join(folder, 'assets', req.param('name'));
    // A decoded name can contain "../", with which the joined path could leave the folder.
    if (!isInside(folder, file)) throw new Refused(404, 'Not found');
    const answer = await answerWithFile(req.raw, file);
    // These files have new names whenever their content changes.
    answer.headers.set('Cache-Control', 'max-age=31536000, immutable');
    return answer;
  });
}
