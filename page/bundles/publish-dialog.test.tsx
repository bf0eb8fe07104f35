// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import { refusal, settle, startServices } from '#page/testing/services.ts';
import BundlePublishDialog from './publish-dialog.tsx';

test('a file that was chosen is still there when the dialog is opened for the next draft', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
  let version = 1;
  const review = {
    ...{ slug: 'kitchen', name: 'Kitchen', assets: ['bundle://tea.md'], warnings: [] },
    requirements: {
      ...{ environment_variables: [], secret_slots: [] },
      ...{ suggested_environment_variables: [], suggested_mcp_secret_slots: [] },
    },
  };
  startServices({
    'GET /spaces/{spaceId}/workspace-configuration/review': () => ({
      draft_version: version,
      review,
    }),
    'GET /api/v1/workspace-bundles:resolve': () => refusal('None', 404),
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (open: boolean) =>
    act(async () => {
      const draft = { version, document: { metadata: { revision: 1 } } };
      root.render(
        <BundlePublishDialog
          open={open}
          spaceId="s"
          user={{ email: 'ann@example.test', user_id: 7 }}
          draft={draft as WorkspaceConfigurationDraft}
          onOpenChange={() => {}}
          onApplyRequirements={() => {}}
          onPublished={() => {}}
        />,
      );
      await settle();
    });
  await show(true);
  await act(async () => {
    const input = document.querySelector<HTMLInputElement>('input[type=file]');
    Object.defineProperty(input, 'files', { value: [new File(['Tea'], 'my tea.md')] });
    input?.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await show(false);
  expect(document.body.textContent).not.toContain('my tea.md');
  version = 2;
  await show(true);
  expect(document.body.textContent).toContain('my tea.md');
  await act(() => root.unmount());
});
