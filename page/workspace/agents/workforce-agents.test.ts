/*
 * Checks that a built-in agent is described by its capabilities whatever its tools are, and that a
 * custom worker is described by its tools, without empty names, or by a fallback text.
 */
import { expect, test } from 'vitest';
import { getAgentCapabilityTags } from './workforce-agents.ts';

test.each([
  ['developer_agent', ['web_search'], ['# Terminal & Shell ', '# Screen Capture ']],
  ['Researcher', ['web_search', ''], ['# web search']],
  ['Researcher', [], ['No Toolkits']],
])('%s with the tools %j is described by %j', (type, tools, tags) => {
  expect(getAgentCapabilityTags({ type, tools })).toEqual(tags);
});
