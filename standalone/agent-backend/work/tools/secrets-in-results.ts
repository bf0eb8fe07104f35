import { changeTools, type Tool, type ToolResult } from './tool.ts';

const HIDDEN = '•••';
/** Hiding shorter secrets would also hide ordinary text. */
const SHORTEST = 4;
/** What a server writes about its tools and their arguments. */
const DESCRIBES = /^(?:title|description|default)$/;

/** Returns a function that hides the secrets in a text. Null if there are none. */
export function hiderOf(secrets: readonly string[]): ((text: string) => string) | null {
  // Output arrives line by line, so each line of a longer secret is hidden separately.
  const hidden = secrets
    .flatMap((secret) => [secret, ...secret.split(/\r?\n/)])
    .filter((text) => text.trim().length >= SHORTEST)
    .sort((a, b) => b.length - a.length);
  if (hidden.length === 0) return null;
  return (text) => hidden.reduce((rest, secret) => rest.replaceAll(secret, HIDDEN), text);
}

/** Hides secrets in what users and models read about tools. Names stay, because the tools are called by them. */
export function hideInDescriptions<Described>(tools: Described, secrets: readonly string[]) {
  const hide = hiderOf(secrets);
  if (!hide) return tools;
  return JSON.parse(JSON.stringify(tools), (key, value) =>
    typeof value === 'string' && DESCRIBES.test(key) ? hide(value) : value,
  ) as Described;
}

/** Wraps tools so that neither the model nor the user sees secrets in their results. */
export function hideInResults(
  tools: Record<string, Tool>,
  secrets: readonly string[],
): Record<string, Tool> {
  const hide = hiderOf(secrets);
  if (!hide) return tools;

  return changeTools(tools, (tool) => ({
    async use(input, how): Promise<ToolResult> {
      if (JSON.stringify(input)?.includes(HIDDEN)) {
        throw new Error(`${HIDDEN} stands for a secret. It can't be written back.`);
      }
      let unfinished = '';
      const print = (text: string) => {
        const lines = unfinished + text;
        const end = lines.lastIndexOf('\n') + 1;
        unfinished = lines.slice(end);
        if (end > 0) how.print(hide(lines.slice(0, end)));
      };
      try {
        const result = await tool.use(input, { ...how, print });
        return typeof result === 'string' ? hide(result) : { ...result, text: hide(result.text) };
      } catch (error) {
        if (error instanceof Error) error.message = hide(error.message);
        throw error;
      } finally {
        if (unfinished) how.print(hide(unfinished));
      }
    },
  }));
}
