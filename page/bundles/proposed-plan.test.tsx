// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { InstallPlan } from '#api/bundle-installs.ts';
import '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import type { BundleInstall } from './bundle-install.ts';
import { ProposedPlan } from './proposed-plan.tsx';

const PLAN: InstallPlan = {
  ...{ public_coordinate: '', permission_profile: '', asset_count: 0, asset_bytes: 0 },
  ...{ connector_slots: [], local_path_slots: [], script_actions: [] },
};

test.each([
  ['request_approval', ['Approve installation']],
  ['full_access', ['Approve installation', 'Continue']],
])('a bundle with %s is approved by pressing %s', async (permission_profile, presses) => {
  const approve = vi.fn();
  const install = { approve, store: createStore(() => ({ busy: new Set() })) };
  const { render, run } = showComponents();
  await render(
    <ProposedPlan
      install={install as unknown as BundleInstall}
      plan={{ ...PLAN, permission_profile }}
    />,
  );
  for (const name of presses) {
    expect(approve).not.toHaveBeenCalled();
    const buttons = [...document.querySelectorAll('button')];
    await run(() => buttons.find(({ textContent }) => textContent === name)?.click());
  }
  expect(approve).toHaveBeenCalledTimes(1);
});
