/*
 * Runs the bundle routes on records in a temporary folder, to test how the sharing of a bundle and
 * that of its versions affect each other.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Records } from '#disk/records.ts';
import { bundleRoutes } from './bundles.ts';

test('versions from before their sharing was recorded stay as open as their bundle was', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-bundles-'));
  const records = new Records(join(folder, 'records'));
  const routes = bundleRoutes(records, folder);
  for (const [id, visibility] of [
    ['closed', 'private'],
    ['open', 'public'],
  ] as const) {
    const bundle = { id, owner: 1, slug: id, workspace_id: id, name: id, visibility };
    records.table('bundles').put(id, bundle);
    // The version has no visibility of its own, which makes it one of the older kind.
    const version = { id, bundle: id, revision: 1, status: 'published', manifest: {}, assets: [] };
    records.table('bundle_revisions').put(id, version);
  }
  // Account 2 doesn't own the bundles, so it can read only what is public. The handler throws
  // directly instead of returning a promise, so a plain catch is enough.
  const mayInstall = (slug: string) => {
    const read = routes[
      'GET /api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}'
    ] as (call: object) => object;
    const parameters = { publisher: 'user-1', slug, version: '1' };
    try {
      return Boolean(read({ caller: { id: 2 }, parameters }));
    } catch {
      return false;
    }
  };
  const change = (id: string, from: string, to: string) =>
    routes['PATCH /api/v1/workspace-bundles/{bundleId}']?.({
      caller: { id: 1 },
      parameters: { bundleId: id },
      body: { expected_name: id, name: id, expected_visibility: from, visibility: to },
    } as never);

  expect([mayInstall('closed'), mayInstall('open')]).toEqual([false, true]);
  change('closed', 'private', 'public');
  change('open', 'public', 'private');
  // The closed bundle is public now, but its version was recorded as private just before. The
  // other version is hidden by its bundle.
  expect([mayInstall('closed'), mayInstall('open')]).toEqual([false, false]);
  change('open', 'private', 'public');
  // Its version was recorded as public when the bundle was closed, so it reappears.
  expect(mayInstall('open')).toBe(true);
  records.close();
  await rm(folder, { recursive: true });
});
