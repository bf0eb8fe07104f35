import { approvalToOpen } from './approvals/ask-about-addresses.ts';
import { askAboutSecrets, type FindPages } from './approvals/ask-about-secrets.ts';
import { addressesSentIn } from './said/addresses-in-call.ts';
import type { OutsideWords } from './said/outside-words.ts';
import { sitesInCommand } from './said/sites-in-command.ts';
import type { Reach, ToolInput } from './tools/definitions.ts';
import { inFolder } from './tools/missing-folder.ts';
import { changeTools, inOne, type Tool } from './tools/tool.ts';

type Tools = Record<string, Tool>;

interface Surroundings {
  /** The task's. */
  folder: string;
  outsideWords: OutsideWords;
  /** Returns the pages that a connector opens, or goes on with. */
  findPages?: FindPages;
}

/** What follows from whom a tool reaches. */
const GUARDS: Record<Reach, (tools: Tools, place: Surroundings) => Tools> = {
  nobody: (tools) => tools,
  // What is written into a file can be sent from there.
  folder: (tools, { folder, outsideWords }) => inFolder(folder, outsideWords.to(tools)),
  command: (tools, { folder, outsideWords: { user } }) =>
    inFolder(
      folder,
      askAboutSecrets(tools, user, (input) => {
        const { command } = input as ToolInput<'run_command'>;
        return sitesInCommand(command, (text) => user.secretsIn(text).length > 0);
      }),
    ),
  // Each field of a page is asked about by itself.
  page: (tools) => tools,
  service: (tools, { outsideWords }) =>
    askAboutSecrets(outsideWords.from(tools), outsideWords.user),
  connector: (tools, { outsideWords, findPages }) =>
    outsideWords.from(
      outsideWords.to(
        askAboutSecrets(askAboutAddresses(tools, outsideWords), outsideWords.user, findPages),
      ),
    ),
};

/** Returns the same tools. They keep what the user has said, and their files, from going astray. */
export function guard(tools: Tools, place: Surroundings): Tools {
  const guarded = Object.entries(tools).map(([name, tool]) =>
    GUARDS[tool.reach]({ [name]: tool }, place),
  );
  return Object.assign({}, ...guarded);
}

/** Whoever allows a connector that fetches pages hasn't allowed it to tell others anything. */
function askAboutAddresses(tools: Tools, outsideWords: OutsideWords): Tools {
  return changeTools(tools, (tool) => ({
    async approval(input) {
      const toOpen = addressesSentIn(input).map((one) => approvalToOpen(one, outsideWords));
      return inOne([await tool.approval?.(input), ...toOpen]);
    },
  }));
}
