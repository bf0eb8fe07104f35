// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { AgentPluginReview } from '#api/agent-plugins.ts';
import '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { PluginReview } from './plugin-review.tsx';

/**
 * Has only what the type demands; the test adds a server to a copy.
 */
const REVIEW: AgentPluginReview = {
  schema_version: '1',
  metadata: { name: 'Kitchen' },
  source_tree_digest: '',
  converted_tree_digest: '',
  review_digest: '',
  convertible: true,
  skills: [],
  skipped_skills: [],
  mcp_servers: [],
  skipped_mcp_servers: [],
  credential_requirements: [],
  warnings: [],
  diagnostics: [],
  files: [],
};

// Each field carries a line break followed by text that imitates a line of its own. Five fields
// have to give exactly five lines, whose beginnings are compared up to the first colon or equals
// sign.
test('nothing that a plugin says about its server looks like another line, or is far below the rest', async () => {
  const { render } = showComponents();
  const text = `1\nenv C = 2${' '.repeat(10_000)}--import=trap`;
  const value = { name: 'A = b\nenv B', value: text, truncated: false, value_digest: '' };
  const server = {
    id: 'oven',
    command: 'node\ncwd: /safe',
    cwd: '/tmp\nenv D = 3',
    url: 'https://a.test\u202e\nenv E = 4',
    public_environment: [value],
    public_headers: [value],
  };
  await render(<PluginReview review={{ ...REVIEW, mcp_servers: [server] }} />);
  const lines = document.querySelector('pre')?.textContent?.split('\n');
  expect(lines?.map((line) => line.split(/[:=]/)[0])).toEqual([
    'command',
    'cwd',
    'URL',
    'env A ',
    'header A ',
  ]);
  // The 10,000 spaces shrink to a short note between two marks, so the argument behind them stays
  // in view.
  expect(lines?.[3]).toMatch(/ ⋯ .{1,30} ⋯ --import=trap$/);
});
