/*
 * Builds the routes that take a Space's profile from draft to published bundle. The review route
 * hands out a version and two digests. The two routes for prepared assets expect them back, review
 * the profile afresh and go on only if nothing differs, so that an upload matches what the user
 * saw. The asset preflight checks and stores a file that the author has chosen, and the last route
 * records the published revision. Nothing is remembered here between requests: the state lies in
 * the configurations, the assets and the cloud.
 */
import { decodeText } from '#api/decode-text.ts';
import { parseSkillMarkdown } from '#api/skill-markdown.ts';
import { stripBundleScheme } from '#api/workspace-bundles.ts';
import { LARGEST_ASSET, sha256 } from '../../bundles/manifest.ts';
import { secretsIn } from '../../bundles/server-definitions.ts';
import { Refused, requiredFile, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import { type Configurations, toSlug } from '../profiles/configurations.ts';
import type { ProfileAssets } from '../profiles/profile-assets.ts';
import { openCloudBundles } from './cloud-bundles.ts';
import { reviewProfile } from './review.ts';
import { secretsMessage } from './withheld-files.ts';

interface PublishPlaces {
  configurations: Configurations;
  assets: ProfileAssets;
  /**
   * Handed on as it is, also when null, to open the cloud's bundles.
   */
  serverUrl: string | null;
  countLocalValues(spaceId: string): number;
}

const PROFILE = '/spaces/{spaceId}/workspace-configuration';

/** What authors need from this computer to publish a Space's profile. */
export function publishRoutes({
  configurations,
  assets,
  serverUrl,
  countLocalValues,
}: PublishPlaces): BackendRoutes {
  // Reads version and document in one call, so that they belong together. The result is computed
  // anew each time, which lets a later request notice changes.
  const review = async (spaceId: string) => {
    const { version, document } = configurations.draft(spaceId);
    const localValues = countLocalValues(spaceId);
    const reviewed = await reviewProfile({ spaceId, version, document, localValues }, assets);
    return { version, document, review: reviewed };
  };

  /**
   * The slug is the profile's address for others. It follows the name until a version is published,
   * and never is that of another Space, even of a deleted one.
   */
  async function settleSlug(spaceId: string, authorization: string | null): Promise<void> {
    const cloud = openCloudBundles(serverUrl, authorization);
    const { id, name } = configurations.draft(spaceId).document.metadata;
    const current = await cloud.find(id);
    // A published slug is fixed, even if the name has changed since. Both conditions matter: the
    // bundle found under this id may belong to another Space, or may have no published revision
    // yet.
    if (current?.workspace_id === spaceId && current.latest_published_revision_id) return;
    // Ends at the first slug that is free or already this Space's own. If other Spaces hold the
    // slugs for numbers 1 and 2, the loop passes both and settles on the one for number 3.
    for (let number = 1; ; number++) {
      const slug = toSlug(name, number);
      const taken = await cloud.find(slug);
      if (taken && taken.workspace_id !== spaceId) continue;
      // Without a new slug nothing is written, so opening the review again leaves the draft as it
      // is.
      if (slug !== id) configurations.setSlug(spaceId, slug);
      return;
    }
  }

  /** Refuses a definition that would tell others a secret. */
  function checkDefinition(path: string, content: Uint8Array): void {
    const secrets = secretsIn(content);
    // Null and an empty list differ here: null means that the content can't be read as a
    // definition, while an empty list means that no secret was found and lets the file pass.
    if (!secrets) throw new Refused(422, say('This file is no JSON object.'));
    if (secrets.length > 0) throw new Refused(422, secretsMessage(path, secrets));
  }

  /** Refuses a skill that no agent would ever see. */
  function checkSkill(path: string, content: Uint8Array): void {
    if (parseSkillMarkdown(decodeText(content))) return;
    throw new Refused(422, `${path}: ${say('It has no name or no description.')}`);
  }

  /** Refuses unless the user has reviewed the profile as it is now. */
  async function reviewedBefore(
    spaceId: string,
    expected: {
      expected_version: number;
      expected_manifest_digest: string;
      expected_review_digest: string;
    },
  ) {
    const now = await review(spaceId);
    // The version alone wouldn't do. The review digest also covers the prepared files and the
    // number of local values, which are not part of the document.
    const isSame =
      now.version === expected.expected_version &&
      now.review.manifest_digest === expected.expected_manifest_digest &&
      now.review.review_digest === expected.expected_review_digest;
    if (isSame) return now;
    throw new Refused(
      409,
      say('The Space profile was changed after this review. Review it again.'),
    );
  }

  return {
    [`GET ${PROFILE}/review` as const]: async ({ parameters: { spaceId }, request }) => {
      // Has to come before the review: a new slug changes the draft, and the review contains the
      // slug. In the other order, the digests handed out could be outdated at once.
      await settleSlug(spaceId, request.headers.get('authorization'));
      const { version, review: reviewed } = await review(spaceId);
      return { draft_version: version, review: reviewed };
    },
    [`POST ${PROFILE}/asset-preflight` as const]: async ({ parameters: { spaceId }, body }) => {
      const reference = requiredText({ logical_path: body.get('logical_path') }, 'logical_path');
      const file = requiredFile(body);
      // Compares the size before the content is read into memory. A file of exactly the largest
      // size is accepted.
      if (file.size > LARGEST_ASSET)
        throw new Refused(413, say('This file is too large for a bundle'));
      const content = new Uint8Array(await file.arrayBuffer());
      const path = stripBundleScheme(reference);
      const { mcpServers, skills } = configurations.draft(spaceId).document.spec;
      // Both sides lose their scheme, so a reference matches with or without it. The checks throw
      // before the file is stored, so a refused file never replaces an earlier choice. A path
      // named as both definition and skill has to pass both checks.
      if (mcpServers.some(({ definition }) => stripBundleScheme(definition) === path)) {
        checkDefinition(path, content);
      }
      if (skills.some(({ ref }) => stripBundleScheme(ref) === path)) checkSkill(path, content);
      // The Space's own agents use the file, too.
      await assets.choose(spaceId, reference, content);
      return {
        logical_path: path,
        size_bytes: content.length,
        content_digest: sha256(content),
      };
    },
    [`POST ${PROFILE}/prepared-assets:preflight` as const]: async ({
      parameters: { spaceId },
      body,
    }) => {
      const { version, review: reviewed } = await reviewedBefore(spaceId, body);
      return {
        space_id: spaceId,
        draft_version: version,
        manifest_digest: reviewed.manifest_digest,
        review_digest: reviewed.review_digest,
        assets: reviewed.prepared_assets ?? [],
      };
    },
    [`POST ${PROFILE}/prepared-assets:upload` as const]: async ({
      parameters: { spaceId },
      body,
      request,
    }) => {
      const { document, review: reviewed } = await reviewedBefore(spaceId, body);
      const path = stripBundleScheme(requiredText(body, 'logical_path'));
      const asset = reviewed.prepared_assets?.find(({ logical_path }) => logical_path === path);
      const content = asset && (await assets.readPrepared(spaceId, path));
      // Three things must agree: the reviewed digest, the one in the request, and that of the
      // bytes just read. For a path that isn't among the prepared files, both digests may be
      // undefined and so equal, but then the missing content still leads to the refusal. An empty
      // file passes, as an empty array is truthy.
      const isReviewed =
        asset?.content_digest === body.content_digest &&
        content &&
        sha256(content) === asset.content_digest;
      if (!isReviewed) {
        throw new Refused(
          409,
          say('{path} was changed after this review. Review it again.', { path }),
        );
      }
      const cloud = openCloudBundles(serverUrl, request.headers.get('authorization'));
      // Each step needs the one before: the slug gives the bundle, the bundle and the document
      // give the revision, and the upload goes to both.
      const { id: bundleId } = await cloud.resolve(reviewed.slug);
      const { id: revisionId } = await cloud.validate(bundleId, document);
      const place = { bundleId, revisionId };
      return { asset: await cloud.upload(place, asset, content, body.expected_old_digest) };
    },
    [`POST ${PROFILE}/published` as const]: ({ parameters: { spaceId }, body }) => {
      const revisionId = requiredText(body, 'revision_id');
      // The page repeats the request when it got no answer.
      if (configurations.draft(spaceId).base_revision_id === revisionId) return {};
      // Stands after the test for a repeated request, which must succeed whatever the draft's
      // version is by then.
      configurations.checkVersion(spaceId, body.expected_version);
      configurations.published(spaceId, revisionId);
      return {};
    },
  };
}
