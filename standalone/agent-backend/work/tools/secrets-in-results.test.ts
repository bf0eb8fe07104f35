/*
 * Runs a wrapped tool with a two-line secret and checks what comes out of its result, its prints
 * and its errors. The tool is built anew through `hideInResults`, and `printed` collects what the
 * wrapper lets through.
 */
import { expect, test } from 'vitest';
import { hideInResults } from './secrets-in-results.ts';
import type { Tool } from './tool.ts';

const SECRET = 'first line\nsecond line';

function toolThat(use: Tool['use']): Tool {
  const { tool } = hideInResults(
    { tool: { reach: 'nobody', description: '', schema: {}, read: (input) => input, use } },
    [SECRET, 'abc'],
  );
  if (!tool) throw new Error('The tool is gone');
  return tool;
}

test('secrets are hidden in results, in errors, and in output that arrives in parts', async () => {
  const printed: string[] = [];
  const how = {
    signal: AbortSignal.any([]),
    print: (text: string) => printed.push(text),
    wrote() {},
  };
  const tool = toolThat(async (input, { print }) => {
    // The pieces split both lines of the secret. The first only waits, the second completes "It is
    // first line", and the third is printed when the tool ends.
    for (const piece of ['It is fir', 'st line\nand sec', 'ond line']) print(piece);
    if (input) throw new Error(`No ${SECRET}`);
    return `abc ${SECRET}`;
  });
  // `abc` stays readable because it has fewer than four characters.
  expect(await tool.use(null, how)).toBe('abc •••');
  expect(printed).toEqual(['It is •••\n', 'and •••']);
  await expect(tool.use({ text: 'x' }, how)).rejects.toThrow('No •••');
  // Otherwise this text would replace the secret in a file.
  await expect(tool.use({ text: '•••' }, how)).rejects.toThrow("can't be written back");
});
