import type { Bytes } from './requests.ts';
import type { User } from './user.ts';
import type { VariableDeclaration, WorkspaceConfiguration } from './workspace-configuration.ts';

const SCHEME = 'bundle://';

/** Names a file of a bundle by its path in it. */
export function stripBundleScheme(reference: string): string {
  return reference.startsWith(SCHEME) ? reference.slice(SCHEME.length) : reference;
}

export function isBundleReference(reference: string): boolean {
  return reference.startsWith(SCHEME);
}

/** The action that the user approves before an MCP server is started. */
export function mcpStartAction(mcpId: string): string {
  return `mcp.server.start:${mcpId}`;
}

/** A published Space profile, in all its versions. */
export interface WorkspaceBundle {
  id: string;
  slug: string;
  /** The Space whose profile it is. */
  workspace_id: string;
  name: string;
  visibility: 'private' | 'public' | 'team';
  latest_published_revision_id?: string | null;
  /** Missing where all versions are shared like the bundle. */
  latest_published_visibility?: WorkspaceBundle['visibility'];
  /** "@publisher/slug". With "@" and the version's number it names one version for everybody. */
  package_name: string;
}

export interface BundleAsset {
  /** Without "bundle://". */
  logical_path: string;
  content_digest: string;
  media_type: string;
  size_bytes: number;
  provenance: string;
  executable: boolean;
}

export interface BundleRevision {
  id: string;
  revision: number;
  /** "published" when nothing can change it any more. */
  status: string;
  manifest: WorkspaceConfiguration;
  manifest_digest: string;
  assets: BundleAsset[];
}

/** What the author saw and agreed to, sealed with a digest. */
export interface AuthorReview {
  presented_review_digest: string;
  manifest_digest: string;
  visibility: 'private' | 'public';
  selected_assets: BundleAsset[];
  review_digest: string;
}

/** A published version as everybody who may install it sees it. */
export interface CatalogRevision {
  revision_id: string;
  status: string;
  publisher_namespace: string;
  slug: string;
  version: number;
  /** "@publisher/slug@version". */
  coordinate: string;
  manifest: WorkspaceConfiguration;
  manifest_digest: string;
  assets: (BundleAsset & { id: string })[];
}

/** Part of the cloud's requests. */
export interface BundleCloudRequests {
  'GET /api/v1/workspace-bundles:resolve': { query: { slug: string }; answer: WorkspaceBundle };
  'POST /api/v1/workspace-bundles': {
    body: Pick<WorkspaceBundle, 'slug' | 'workspace_id' | 'name' | 'visibility'> & {
      /** Repeated with the same id, the request makes only one bundle. */
      client_request_id: string;
    };
    answer: WorkspaceBundle;
  };
  'PATCH /api/v1/workspace-bundles/{bundleId}': {
    body: Pick<WorkspaceBundle, 'name' | 'visibility'> & {
      expected_name: string;
      expected_visibility: string;
    };
    answer: WorkspaceBundle;
  };
  'POST /api/v1/workspace-bundles/{bundleId}/revisions:validate': {
    body: { manifest: WorkspaceConfiguration };
    answer: BundleRevision;
  };
  'GET /api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}': { answer: BundleRevision };
  'POST /api/v1/workspace-bundles/{bundleId}/revisions/{revisionId}/assets': {
    body: FormData;
    answer: BundleAsset;
  };
  'POST /api/v1/workspace-bundles/{bundleId}/revisions:publish': {
    body: { revision_id: string; expected_manifest_digest: string; author_review: AuthorReview };
    answer: BundleRevision;
  };
  'GET /api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}': {
    answer: CatalogRevision;
  };
  /** For the standalone agent backend. */
  'GET /api/v1/workspace-bundles/catalog/{publisher}/{slug}/revisions/{version}/assets/{assetId}': {
    answer: Bytes;
  };
}

export interface BundleReview {
  slug: string;
  name: string;
  manifest_digest: string;
  review_digest: string;
  /** References to files that the author has to choose, or that are prepared. */
  assets: string[];
  /** Files that the backend has itself. */
  prepared_assets?: BundleAsset[];
  requirements: {
    environment_variables: Pick<VariableDeclaration, 'name' | 'sensitive' | 'required'>[];
    secret_slots: string[];
    /** Needed, but not declared, or not declared as secret. */
    suggested_environment_variables: VariableDeclaration[];
    suggested_mcp_secret_slots: { mcp_id: string; secret_slots: string[] }[];
  };
  local_values_excluded: number;
  warnings: { code: string; message: string }[];
}

/** What the next step must find unchanged. */
interface ReviewedDraft {
  expected_version: number;
  expected_manifest_digest: string;
  expected_review_digest: string;
}

/** Part of the local backend's requests: what a Space's author needs to publish its profile. */
export interface PublishRequests {
  'GET /spaces/{spaceId}/workspace-configuration/review': {
    query: User;
    answer: { draft_version: number; review: BundleReview };
  };
  'POST /spaces/{spaceId}/workspace-configuration/asset-preflight': {
    query: User;
    body: FormData;
    answer: Pick<BundleAsset, 'logical_path' | 'size_bytes' | 'content_digest'>;
  };
  'POST /spaces/{spaceId}/workspace-configuration/prepared-assets:preflight': {
    body: User & ReviewedDraft;
    answer: {
      space_id: string;
      draft_version: number;
      manifest_digest: string;
      review_digest: string;
      assets: BundleAsset[];
    };
  };
  'POST /spaces/{spaceId}/workspace-configuration/prepared-assets:upload': {
    body: User &
      ReviewedDraft & {
        logical_path: string;
        content_digest: string;
        expected_old_digest?: string;
      };
    answer: { asset: BundleAsset };
  };
  'POST /spaces/{spaceId}/workspace-configuration/published': {
    body: User & {
      expected_version: number;
      revision_id: string;
      manifest_digest: string;
      actor_id: string;
    };
    answer: object;
  };
}
