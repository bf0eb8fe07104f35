import { say } from '../../../texts/index.ts';
import { showArguments } from './shown-arguments.ts';
import { type Approval, changeTools, inOne, type Tool } from './tool.ts';
import type { UserWords } from './user-words.ts';

/** Returns the pages that get what is handed to a tool, or null for somebody who is no site. */
type FindPages = (input: unknown, kit: string) => (string | null)[];

/** Returns the same tools. In every mode, they hand on what the user has said for a site only if the user agrees. */
export function askAboutSecrets(
  tools: Record<string, Tool>,
  user: UserWords,
  findPages: FindPages = () => [null],
): Record<string, Tool> {
  return changeTools(tools, (tool, name) => ({
    async approval(input) {
      const approval = await tool.approval?.(input);
      const kit = tool.label?.(input).kit ?? name;
      const details = approval?.details ?? showArguments(input);
      const toHandOn = findPages(input, kit)
        .map((page) => approvalToHandOn(details, { kit, page, user }))
        .find(Boolean);
      return inOne([approval, toHandOn]);
    },
  }));
}

function approvalToHandOn(
  details: string,
  { kit, page, user }: { kit: string; page: string | null; user: UserWords },
): Approval | null {
  const site = user.siteOfSecretIn(details, page);
  if (!site) return null;
  const name = page ? new URL(page).host : kit;
  return {
    kind: 'misdirect',
    title: say('Use {name}', { name: kit }),
    question: say('Pass what you said for {site} on to {name}?', { site, name }),
    details,
    target: name,
    key: `pass on ${details} to ${name}`,
  };
}
