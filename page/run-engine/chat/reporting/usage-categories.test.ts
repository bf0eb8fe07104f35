/*
 * Checks that messages and task texts land in the expected category, with a text for each rule and
 * for the fallbacks 'unknown' and 'other'.
 */
import { expect, test } from 'vitest';
import { classifyRunError, classifyTaskCategory } from './usage-categories.ts';

test.each([
  ['', 'unknown'],
  ['Backend is not ready', 'backend_unavailable'],
  ['Single Agent is already processing a task.', 'single_agent_busy'],
  ['The model rejected the request', 'model'],
  ['A toolkit failed', 'tool_or_mcp'],
  ['Failed to fetch', 'network'],
])('the failure "%s" is reported as %s', (message, type) => {
  expect(classifyRunError(message)).toBe(type);
});

// 'Fill in the tax form' needs the gap allowed between 'fill' and 'form', and 'Analyse sales'
// needs a rule without a closing word boundary.
test.each([
  ['', 'unknown'],
  ['Fix the bug in a script', 'coding'],
  ['Analyse sales', 'data_analysis'],
  ['Fill in the tax form', 'web_automation'],
  ['Convert these to another file', 'document'],
  ['Invite everybody', 'communication'],
  ['A new logo', 'design'],
  ['Translate this', 'writing'],
  ['Compare note apps', 'research'],
  ['Sing', 'other'],
])('the task "%s" is reported as %s', (text, category) => {
  expect(classifyTaskCategory(text)).toBe(category);
});
