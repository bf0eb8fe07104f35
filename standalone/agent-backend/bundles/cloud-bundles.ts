/*
 * Sends requests to the cloud service on behalf of one user and turns failures into Refused errors
 * that carry an HTTP status. openCloudBundles holds the base address and the authorization in a
 * closure, and the methods it returns reach the network through the inner function ask. An open
 * client therefore stays tied to the user it was opened for. Answers are handed on as the cloud
 * sent them; comparing digests is left to the caller.
 */
import type {
  BundleAsset,
  BundleCloudRequests,
  BundleRevision,
  CatalogRevision,
  WorkspaceBundle,
} from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { Refused } from '../../http/routes.ts';
import { currentLanguage, say } from '../../texts/index.ts';

const LIMIT_MS = 60_000;
const BUNDLES = '/api/v1/workspace-bundles' satisfies PathIn<keyof BundleCloudRequests>;

type PathIn<Name> = Name extends `${string} ${infer Path}` ? Path : never;

export type Coordinate = Record<'publisher' | 'slug', string> & { version: number };

/** The cloud's bundles, as far as the signed-in user may see them. */
export function openCloudBundles(serverUrl: string | null, authorization: string | null) {
  // Some settings include the path that all requests share.
  const base = serverUrl?.replace(/\/(api\/v1\/?)?$/, '');

  async function ask(path: string, init: RequestInit = {}): Promise<Response> {
    // The base has lost a trailing "/" or "/api/v1/" by now, because the paths used here begin
    // with /api/v1 themselves. An empty address or authorization counts as missing, and no request
    // is sent.
    if (!base || !authorization) throw new Refused(503, 'The cloud service is not known here');
    const signal = AbortSignal.timeout(LIMIT_MS);
    const headers = {
      ...init.headers,
      Authorization: authorization,
      'Accept-Language': currentLanguage(),
    };
    // This catch turns a failed connection or an elapsed time limit into 503. An HTTP error status
    // doesn't reject, so it is dealt with below.
    const response = await fetch(base + path, { ...init, headers, signal }).catch(() => {
      throw new Refused(503, say("The cloud service can't be reached"));
    });
    if (response.ok) return response;
    // An error body that isn't JSON gives a null detail, so the user gets the message with the
    // bare status instead of a parse error.
    const { detail } = await response.json().catch(() => ({ detail: null }));
    throw new Refused(
      response.status,
      detail ?? say('The cloud answered with HTTP {status}', { status: response.status }),
    );
  }
  const catalogPath = ({ publisher, slug, version }: Coordinate) =>
    `${BUNDLES}/catalog/${encodeURIComponent(publisher)}/${encodeURIComponent(slug)}/revisions/${version}`;

  const resolve = async (slug: string): Promise<WorkspaceBundle> =>
    (await ask(`${BUNDLES}:resolve?slug=${encodeURIComponent(slug)}`)).json();

  return {
    resolve,
    /** Returns null if the user has no bundle of this name. */
    find: (slug: string): Promise<WorkspaceBundle | null> =>
      resolve(slug).catch((error) => {
        if (error instanceof Refused && error.status === 404) return null;
        throw error;
      }),
    async validate(bundleId: string, manifest: WorkspaceConfiguration): Promise<BundleRevision> {
      const response = await ask(`${BUNDLES}/${bundleId}/revisions:validate`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ manifest }),
      });
      return response.json();
    },
    async upload(
      place: { bundleId: string; revisionId: string },
      asset: BundleAsset,
      content: Uint8Array,
      expectedOldDigest: string | undefined,
    ): Promise<BundleAsset> {
      // No Content-Type is set for this form, since fetch has to write that header with the
      // boundary it chose.
      const form = new FormData();
      form.set('logical_path', asset.logical_path);
      form.set('provenance', asset.provenance);
      form.set('executable', String(asset.executable));
      if (expectedOldDigest) form.set('expected_old_digest', expectedOldDigest);
      form.set('file', new Blob([new Uint8Array(content)]), 'file');
      const path = `${BUNDLES}/${place.bundleId}/revisions/${place.revisionId}/assets`;
      return (await ask(path, { method: 'POST', body: form })).json();
    },
    async published(coordinate: Coordinate): Promise<CatalogRevision> {
      return (await ask(catalogPath(coordinate))).json();
    },
    /** Returns false if the cloud can't connect anyone to this service. */
    async canConnect(service: string): Promise<boolean> {
      const path = `/api/v1/connectors/providers/${encodeURIComponent(service)}`;
      // Only a 404 means no. A timeout or a 503 gives true, so a short outage doesn't mark the
      // connector as one that the cloud lacks.
      return ask(path).then(
        () => true,
        (error) => !(error instanceof Refused && error.status === 404),
      );
    },
    async download(coordinate: Coordinate, assetId: string): Promise<Uint8Array> {
      const path = `${catalogPath(coordinate)}/assets/${encodeURIComponent(assetId)}`;
      return new Uint8Array(await (await ask(path)).arrayBuffer());
    },
  };
}
