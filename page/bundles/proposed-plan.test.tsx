// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { InstallPlan, McpDestination } from '#api/bundle-installs.ts';
import '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import type { BundleInstall } from './bundle-install.ts';
import { ProposedPlan } from './proposed-plan.tsx';

/**
 * Gives the component the lists it maps over, all empty, so that a test spells out just the fields
 * it is about.
 */
const PLAN: InstallPlan = {
  ...{ public_coordinate: '', permission_profile: '', asset_count: 0, asset_bytes: 0 },
  ...{ connector_slots: [], local_path_slots: [], script_actions: [] },
};

/**
 * Provides approve and a store whose busy set is empty; the cast hides that nothing else of an
 * install is there.
 */
function installWith(approve: () => void): BundleInstall {
  const store = createStore(() => ({ busy: new Set() }));
  return { approve, store } as unknown as BundleInstall;
}

test("a direction mark can't hide what a bundle's server runs", async () => {
  // U+202E makes the text after it display from right to left. The expected text holds a literal
  // backslash and the code u202e instead, so the character is shown and not obeyed.
  const server = { mcp_id: 'oven', executable_command: 'node', argument_preview: ['\u202ea.js'] };
  const plan = { ...PLAN, mcp_destinations: [server as unknown as McpDestination] };
  const { render } = showComponents();
  await render(<ProposedPlan install={installWith(vi.fn())} plan={plan} />);
  expect(document.querySelector('code')?.textContent).toBe('node \\u202ea.js');
});

test.each([
  ['request_approval', ['Approve installation']],
  ['full_access', ['Approve installation', 'Continue']],
])('a bundle with %s is approved by pressing %s', async (permission_profile, presses) => {
  const approve = vi.fn();
  const { render, run } = showComponents();
  await render(
    <ProposedPlan install={installWith(approve)} plan={{ ...PLAN, permission_profile }} />,
  );
  for (const name of presses) {
    // Checked before each press, so with full access an approval on the first press would fail
    // here.
    expect(approve).not.toHaveBeenCalled();
    const buttons = [...document.querySelectorAll('button')];
    // If no button has this text, nothing is clicked and the final count of one call fails.
    await run(() => buttons.find(({ textContent }) => textContent === name)?.click());
  }
  expect(approve).toHaveBeenCalledTimes(1);
});
