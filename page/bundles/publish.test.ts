/*
 * Runs a publish object against faked services and checks its store and the requests it sent. The
 * answers set up before each test agree with one another, so a publication succeeds unless a test
 * replaces one. Most tests load the review, choose the file, confirm and publish, in that order,
 * because loading supplies the references and a changed file withdraws the confirmations.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { canonicalJson } from '#api/canonical-json.ts';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import { sha256Hex } from '#page/foundation/digests.ts';
import { refusal, type Services, startServices } from '#page/testing/services.ts';
import { type BundlePublish, createBundlePublish } from './publish.ts';
import { isReadyToPublish } from './publish-state.ts';

const PROFILE = '/spaces/s1/workspace-configuration';
const BUNDLES = '/api/v1/workspace-bundles';
/**
 * As long as a SHA-256 digest in hexadecimal, but not computed from the manifest. The review, the
 * prepared preflight and the revision repeat it so that they match.
 */
const DIGEST = 'd'.repeat(64);
const user = { email: 'ann@example.test', user_id: 7 };
const manifest = {
  metadata: { id: 'kitchen', name: 'Kitchen', revision: 3 },
  spec: { mcpServers: [{ definition: 'bundle://tea.json' }] },
};
const draft = { version: 5, persisted: true, document: manifest } as WorkspaceConfigurationDraft;
const bundle = {
  id: 'b1',
  slug: 'kitchen',
  workspace_id: 's1',
  name: 'Kitchen',
  visibility: 'private',
  package_name: '@user-7/kitchen',
};
const revision = {
  id: 'r3',
  revision: 3,
  status: 'validated',
  manifest,
  manifest_digest: DIGEST,
  assets: [],
};
/**
 * The size is that of the chosen file: "Tea" has three bytes. A receipt that says 4 is rejected
 * further down.
 */
const receipt = {
  logical_path: 'tea.md',
  content_digest: 'c1',
  media_type: 'text/markdown',
  size_bytes: 3,
  provenance: 'bundle_author',
  executable: false,
};
/**
 * Since oven.json is prepared, of the two assets in the review just tea.md is left for the author
 * to choose.
 */
const prepared = { ...receipt, logical_path: 'oven.json', provenance: 'agent_plugin' };

let services: Services;
let publish: BundlePublish;
let review: object;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  review = {
    slug: 'kitchen',
    name: 'Kitchen',
    manifest_digest: DIGEST,
    review_digest: 'seen',
    assets: ['bundle://tea.md', 'bundle://oven.json'],
    prepared_assets: [prepared],
    requirements: { suggested_environment_variables: [], suggested_mcp_secret_slots: [] },
    warnings: [],
  };
  services = startServices({
    // A function, so that the variable is read at each request: a test can assign another review
    // later, even between two loads.
    [`GET ${PROFILE}/review`]: () => ({ draft_version: 5, review }),
    [`POST ${PROFILE}/asset-preflight`]: receipt,
    [`POST ${PROFILE}/prepared-assets:preflight`]: {
      space_id: 's1',
      draft_version: 5,
      manifest_digest: DIGEST,
      review_digest: 'seen',
      assets: [prepared],
    },
    [`POST ${PROFILE}/prepared-assets:upload`]: { asset: prepared },
    [`POST ${PROFILE}/published`]: {},
    [`GET ${BUNDLES}:resolve`]: refusal('None', 404),
    [`POST ${BUNDLES}`]: bundle,
    [`POST ${BUNDLES}/b1/revisions:validate`]: revision,
    [`POST ${BUNDLES}/b1/revisions/r3/assets`]: receipt,
    [`POST ${BUNDLES}/b1/revisions:publish`]: { ...revision, status: 'published' },
  } as never);
  publish = createBundlePublish({ spaceId: 's1', user, draft });
});

const state = () => publish.store.getState();
/**
 * The names are put together from constants and so are plain strings, which the typed services
 * wouldn't accept without the casts.
 */
const answer = (name: string, reply: unknown) => services.answer(name as never, reply as never);
const sent = (name: string) => services.requestsTo(name as never).map(({ body }) => body);

/** What the author does before the last button can be pressed. */
async function agree(): Promise<void> {
  await publish.loadReview();
  await agreeToFiles();
}

/**
 * Separate from agree() for tests that load the review themselves or have to choose again. The
 * confirmations come last, because choosing a file resets them.
 */
async function agreeToFiles(): Promise<void> {
  await publish.chooseFile('bundle://tea.md', new File(['Tea'], 'my tea.md'));
  publish.confirmPackage(true);
  publish.confirmReview(true);
}

test('what was reviewed is uploaded, sealed and published', async () => {
  await agree();
  await publish.publish();
  expect(state()).toMatchObject({ error: null, publishedHandle: '@user-7/kitchen@3' });
  const [{ author_review }] = sent(`POST ${BUNDLES}/b1/revisions:publish`) as [
    { author_review: object },
  ];
  // The digest covers the rest of the author's review, so it is taken out before hashing.
  // Canonical JSON makes the order of the properties irrelevant to the result.
  const { review_digest, ...sealed } = author_review as Record<string, unknown>;
  expect(sealed.selected_assets).toEqual([prepared, receipt]);
  expect(review_digest).toBe(await sha256Hex(canonicalJson(sealed)));
  expect(sent(`POST ${PROFILE}/published`)).toMatchObject([
    { expected_version: 5, revision_id: 'r3', manifest_digest: DIGEST, actor_id: '7' },
  ]);
});

test('nothing is published before everything is confirmed, and each change resets the confirmations', async () => {
  await agree();
  // Withdraws the confirmations just given, so the publish() that follows must not even create the
  // bundle.
  publish.setVisibility('public');
  await publish.publish();
  expect(sent(`POST ${BUNDLES}`)).toHaveLength(0);
  publish.confirmPackage(true);
  publish.confirmReview(true);
  // One byte above MAX_BUNDLE_ASSET_BYTES: 16,777,217 against 16,777,216. A file of exactly the
  // limit would pass, since limitMessage compares with >.
  await publish.chooseFile(
    'bundle://tea.md',
    new File([new Uint8Array(16 * 1024 ** 2 + 1)], 'huge'),
  );
  expect(state()).toMatchObject({
    isReviewConfirmed: false,
    error: expect.stringContaining('huge'),
  });
});

// Each row changes one answer slightly, such as revision 4 instead of 3. In the last row the
// status is still validated where published is expected.
test.each<[string, string, object]>([
  ['Local asset preflight', `POST ${PROFILE}/asset-preflight`, { ...receipt, size_bytes: 4 }],
  ['Prepared Agent Plugin', `POST ${PROFILE}/prepared-assets:preflight`, { assets: [] }],
  ['Cloud validation', `POST ${BUNDLES}/b1/revisions:validate`, { ...revision, revision: 4 }],
  ['Cloud asset', `POST ${BUNDLES}/b1/revisions/r3/assets`, { ...receipt, executable: true }],
  ['Cloud prepared', `POST ${PROFILE}/prepared-assets:upload`, { asset: receipt }],
  ['Cloud returned', `POST ${BUNDLES}/b1/revisions:publish`, revision],
])('an unexpected answer stops the publication: %s', async (message, request, reply) => {
  await agree();
  // Replaced after agree(), which has used the asset preflight already, so the first row fails in
  // the check that publish() makes again.
  answer(request, reply);
  await publish.publish();
  expect(state().error).toContain(message);
  // A failure keeps the confirmation, so the author can try again without repeating it.
  expect(state()).toMatchObject({ publishedHandle: null, isBusy: false, isReviewConfirmed: true });
});

test.each<[string, object, string[]]>([
  ['closes a bundle without public versions', {}, ['private']],
  ['leaves public versions open', { latest_published_visibility: 'public' }, []],
])('publishing a private version %s', async (_, change, expected) => {
  const open = { ...bundle, visibility: 'public', ...change };
  answer(`GET ${BUNDLES}:resolve`, open);
  answer(`PATCH ${BUNDLES}/b1`, bundle);
  await publish.loadReview();
  // The choice starts from the visibility of the existing bundle, not from a fixed default.
  expect(state().visibility).toBe('public');
  publish.setVisibility('private');
  await agreeToFiles();
  await publish.publish();
  expect(state()).toMatchObject({ error: null, publishedHandle: '@user-7/kitchen@3' });
  const changes = sent(`PATCH ${BUNDLES}/b1`) as { visibility: string }[];
  expect(changes.map(({ visibility }) => visibility)).toEqual(expected);
  // The version itself is private in both cases; the rows differ in whether the bundle around it
  // is changed as well.
  expect(sent(`POST ${BUNDLES}/b1/revisions:publish`)).toMatchObject([
    { author_review: { visibility: 'private' } },
  ]);
});

test('the files that a chosen definition names have to be chosen too', async () => {
  const files = ['bundle://tea.json', 'bundle://kettle.mjs'];
  review = { ...review, assets: files.slice(0, 1), prepared_assets: [] };
  await publish.loadReview();
  // The faked answer extends the review before it replies, so the load that follows the choice
  // finds kettle.mjs too.
  answer(`POST ${PROFILE}/asset-preflight`, () => {
    review = { ...review, assets: files };
    return { ...receipt, logical_path: 'tea.json' };
  });
  await publish.chooseFile('bundle://tea.json', new File(['Tea'], 'tea.json'));
  publish.confirmReview(true);
  expect(state()).toMatchObject({ error: null, review: { assets: files } });
  // Nothing is prepared or suggested and the review is confirmed, so the file for kettle.mjs is
  // all that holds publishing back.
  expect(isReadyToPublish(state())).toBe(false);

  answer(`POST ${PROFILE}/asset-preflight`, refusal('It contains a secret', 422));
  await publish.chooseFile('bundle://tea.json', new File(['Key'], 'tea.json'));
  // A refused file also removes the one chosen earlier for the same reference.
  expect(state()).toMatchObject({ error: 'It contains a secret', files: new Map() });
});

test('a version that only the cloud knows is recorded without another upload', async () => {
  // The digest differs from the one in the review, which is why hasConcurrentEdits is expected to
  // be true below.
  const published = { ...revision, status: 'published', manifest_digest: 'e'.repeat(64) };
  answer(`GET ${BUNDLES}:resolve`, { ...bundle, latest_published_revision_id: 'r3' });
  answer(`GET ${BUNDLES}/b1/revisions/r3`, published);
  await publish.loadReview();
  await publish.finishSavingLocally();
  expect(state()).toMatchObject({
    publishedHandle: '@user-7/kitchen@3',
    hasConcurrentEdits: true,
  });
  expect(sent(`POST ${BUNDLES}/b1/revisions:validate`)).toHaveLength(0);
});

test.each<[string, object]>([
  ['belongs to a different Space', { workspace_id: 's2' }],
  ['Team sharing', { visibility: 'team' }],
])('the user learns why a Space can’t publish in a bundle: %s', async (message, change) => {
  answer(`GET ${BUNDLES}:resolve`, { ...bundle, ...change });
  await publish.loadReview();
  // The review stays null although its own request was answered, so there is nothing that could be
  // published.
  expect(state()).toMatchObject({ review: null, error: expect.stringContaining(message) });
});

test('a chosen file that has changed on the disk since has to be chosen again', async () => {
  await agree();
  // Iterating a Map yields pairs, so this takes its first reference and file. It is the same File
  // object that the store holds, so the changed slice affects publish().
  const [[reference, tea]] = state().files as unknown as [[string, File]];
  // What browsers do then.
  tea.slice = () => {
    const arrayBuffer = () => Promise.reject(new DOMException('Changed', 'NotReadableError'));
    return Object.assign(new Blob(), { arrayBuffer });
  };
  await publish.publish();
  expect(state().error).toContain(`Select an asset for ${reference}`);
  // After the failed read the author has to act again; agreeToFiles() brings a new File with an
  // ordinary slice, without loading the review again.
  expect(isReadyToPublish(state())).toBe(false);
  await agreeToFiles();
  await publish.publish();
  expect(state().publishedHandle).toBe('@user-7/kitchen@3');
});
