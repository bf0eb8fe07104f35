// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import { showComponents } from '#page/testing/components.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import BundlePublishDialog from './publish-dialog.tsx';

/**
 * The two suggestion lists have to be empty, or the review would count as having suggestions; the
 * first two are mapped into cards and have to exist.
 */
const REQUIREMENTS = {
  ...{ environment_variables: [], secret_slots: [] },
  ...{ suggested_environment_variables: [], suggested_mcp_secret_slots: [] },
};
const PROFILE = { metadata: {}, spec: { mcpServers: [] } };

test('files are chosen anew whenever the dialog is opened, because they may have changed', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Without prepared_assets, tea.md counts as a file that the author has to choose.
  const review = {
    ...{ slug: 'kitchen', name: 'Kitchen', assets: ['bundle://tea.md'], warnings: [] },
    requirements: REQUIREMENTS,
  };
  startServices({
    'GET /spaces/{spaceId}/workspace-configuration/review': { draft_version: 1, review },
    'GET /api/v1/workspace-bundles:resolve': () => refusal('None', 404),
  });
  const { render, run } = showComponents();
  // The draft version stays 1 on each render, so the key inside the dialog can't be what resets
  // the choice: closing has to do it.
  const show = (open: boolean) =>
    render(
      <BundlePublishDialog
        open={open}
        spaceId="s"
        user={{ email: 'ann@example.test', user_id: 7 }}
        draft={{ version: 1, document: PROFILE } as unknown as WorkspaceConfigurationDraft}
        onOpenChange={() => {}}
        onApplyRequirements={() => {}}
        onPublished={() => {}}
      />,
    );
  await show(true);
  await run(() => {
    const input = document.querySelector<HTMLInputElement>('input[type=file]');
    // A script can't assign a plain array to files, so the property is redefined on the element.
    // The event has to bubble because React listens at its root.
    Object.defineProperty(input, 'files', { value: [new File(['Tea'], 'my tea.md')] });
    input?.dispatchEvent(new Event('change', { bubbles: true }));
  });
  // Proves that the choice had arrived; otherwise the last check could pass without one.
  expect(document.body.textContent).toContain('my tea.md');
  await show(false);
  await show(true);
  expect(document.body.textContent).toContain('Choose a local file');
});
