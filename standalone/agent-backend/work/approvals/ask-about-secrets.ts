import { say } from '../../../texts/index.ts';
import type { UserWords } from '../said/user-words.ts';
import { type Approval, changeTools, inOne, type Tool } from '../tools/tool.ts';
import { showArguments } from './shown-arguments.ts';

const MOST_NAMED = 5;

/** Returns the pages that get what is handed to a tool, or null for somebody who is no site. */
export type FindPages = (input: unknown, kit: string) => (string | null)[];

/**
 * Returns the same tools. In every mode, they hand on what the user has said for a site only if the user agrees. For
 * addresses, `ask-about-addresses.ts` sees to that, and for the fields of pages `questions-about-steps.ts` beside their tools.
 */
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
      const pages = findPages(input, kit);
      return inOne([approval, approvalToHandOn(details, { kit, pages, user })]);
    },
  }));
}

function approvalToHandOn(
  details: string,
  { kit, pages, user }: { kit: string; pages: (string | null)[]; user: UserWords },
): Approval | null {
  const secrets = user.secretsIn(details);
  const misled = pages.flatMap((page) => {
    const site = user.siteOfSecrets(secrets, page);
    return site ? [{ site, name: page ? new URL(page).host : kit }] : [];
  });
  const [first] = misled;
  if (!first) return null;
  const names = [...new Set(misled.map(({ name }) => name))];
  const name = names.slice(0, MOST_NAMED).join(', ') + (names.length > MOST_NAMED ? ' …' : '');
  return {
    kind: 'misdirect',
    title: say('Use {name}', { name: kit }),
    question: say('Pass what you said for {site} on to {name}?', { site: first.site, name }),
    details,
    target: name,
    key: `pass on ${details} to ${name}`,
  };
}
