import type { JSONSchema7 } from 'ai';
import { z } from 'zod';
import { type Reach, TOOLS, type ToolInput, type ToolName } from './definitions.ts';
import { readArguments } from './slips-in-calls.ts';

/**
 * What an action does, as far as it matters for who has to approve it. `OUTCOMES` in `permissions.ts` says
 * what becomes of each kind.
 *
 * - `misdirect`: a secret goes to another site than it was said for, or to an address that the user hasn't seen.
 * - `act`: it does something that may be final or steer programs, such as a command, a button or a message.
 * - `keep`: a note is kept for later tasks.
 * - `write`: a plain file in the folder is written.
 * - `step`: it leads on to something else, such as a choice or a search on a site.
 * - `try`: the same on a page of this computer, which developers try out.
 * - `tell`: something leaves the computer, or is read, that nobody has allowed to.
 * - `follow`: a link is followed that looks like a button. Few do more than lead somewhere.
 */
export type ApprovalKind =
  'misdirect' | 'act' | 'keep' | 'write' | 'step' | 'try' | 'tell' | 'follow';

export type LastingState = Readonly<Record<string, string>>;

/** What the user may have to approve before a call is carried out. */
export interface Approval {
  kind: ApprovalKind;
  /** What else the same action does. The user is asked about all of it at once. */
  also?: Approval[];
  /** The kind of action, for the user. */
  title: string;
  /** Stays on one line, whatever the names in it contain. */
  question: string;
  /** The exact command, or the change to the file. Shown as it is, below the question. */
  details?: string;
  /** Returns what else its page, connector or folder says of it. Too much for the user, but the reviewer reads it. */
  about?(): string | Promise<string>;
  /** Whether nothing but the name of a button says that it is only a step, as in "Show more". */
  isStepByName?: boolean;
  /** Whether a connector does it, which may run files like a command. */
  isByConnector?: boolean;
  /** What the agent says that the action is for. It may be wrong. */
  purpose?: string;
  /** Whether the details are the changed lines of a file. */
  showsChange?: boolean;
  /** What the action affects. */
  target: string;
  /** Approving an action for the whole task also approves later ones with the same key. */
  key: string;
  /** The key of another approval that says this, too. */
  coveredBy?: string;
  /** Tells the user which those are. Without it, they can only approve the single action. */
  covers?: string;
  /** Set if the user can also approve it for all later tasks in the Space. */
  lasting?: {
    /** What exactly that approves, unless the title says it. For the user. */
    appliesTo?: string;
    /** It ends when any of this changes, such as the contents of a file. */
    state?: LastingState;
    /** Returns what the action itself has written of that, once it is done. */
    findWritten?(): Promise<string[]>;
  };
  /**
   * Whether the user decides about someone whom the agents deal with, such as a web site, instead of
   * a single action. The answer then always holds for the whole task.
   */
  isAboutOther?: boolean;
  writesFile?: boolean;
  /**
   * Set if the action only concerns what the task itself brings into the folder: a new file, or one
   * that it has made before. Hidden files aren't among them.
   */
  ownFile?: 'new' | 'made';
  /** The command that is run. */
  command?: string;
  /** The file or folder that is read. Whoever allows a folder for the task allows what is in it. */
  readsPath?: string;
  /**
   * Whether the action transfers versions to or from a remote. Spaces have a separate setting for
   * that.
   */
  reachesRemote?: boolean;
}

/** Whether it may change anything, besides what others learn. */
export function changesSomething({ kind, also = [] }: Approval): boolean {
  return !/^(tell|misdirect|follow)$/.test(kind) || also.some(changesSomething);
}

/** Returns the approval of an action, and those of what else it does. */
export function partsOf(approval: Approval | null | undefined): Approval[] {
  return approval ? [approval, ...(approval.also ?? [])] : [];
}

/** Returns a single approval of all that an action does, or null if nothing of it needs one. */
export function inOne(approvals: (Approval | null | undefined)[]): Approval | null {
  const [first, ...others] = approvals.flatMap(partsOf);
  return first ? { ...first, also: others } : null;
}

/** How the user sees a call: which tool, which action, and its input. */
export interface Label {
  kit: string;
  method: string;
  input: string;
  /** What agents are reminded of later, if that isn't all of the input. */
  noted?: string;
}

export interface ToolUse {
  signal: AbortSignal;
  /** Shows output as it arrives. */
  print(text: string): void;
  /** Reports a file that was written. */
  wrote(path: string): void;
  /** Says what the call waits for. */
  tell?(notice: string): void;
  /** How many characters the result may have, if the model has a small context window. */
  longest?: number;
  /** Whether this very call was allowed, by the user or by the reviewer in their place. */
  isConfirmed?: boolean;
  /** Whether another call follows in the same answer that shows the same thing, such as the open page. */
  isFollowed?: boolean;
}

export type ToolResult =
  | string
  | {
      text: string;
      picture?: string;
      /** Whether an action that ran to its end didn't do what it should. */
      hasFailed?: boolean;
      /** What was opened to be read. The agent couldn't know it when it made its next calls. */
      opened?: Opened;
    };

export interface Opened {
  name: string;
  /** How the tool knows it. */
  id: string;
}

export const WRONG_ARGUMENTS = 'The arguments are wrong.';

/** What a tool does with arguments of this kind. */
interface Implementation<Input> {
  /** A tool without a label shows its use in its own way. */
  label?(input: Input): Label;
  /** Returns null if the user doesn't have to approve the call. */
  approval?(input: Input): Promise<Approval | null>;
  use(input: Input, how: ToolUse): Promise<ToolResult>;
  /**
   * Whether an interrupted call can simply be repeated. That's the case if it only waits for the
   * user, or for agents with their own logs.
   */
  canBeginAgain?: boolean;
  /**
   * Whether it is left out after a failed call to such a tool in the same answer, because it may
   * rely on it.
   */
  needsEarlier?: boolean;
  /** Whether the agent must have read what an earlier call has opened, because this one may be final. */
  isFinal?(input: Input, opened: Opened): Promise<boolean>;
  /**
   * Returns what calls have left out because others were to follow them, or nothing. Tools that have this
   * show the same thing.
   */
  showRest?(): Promise<string>;
  /**
   * Whether the user is asked about all such calls in an answer before the first of them runs, instead
   * of one by one between them.
   */
  asksAhead?: boolean;
}

/** Something that an agent can do. The model sees the message of any error that is thrown. */
export interface Tool extends Implementation<unknown> {
  description: string;
  schema: JSONSchema7;
  reach: Reach;
  /** Checks the arguments. Throws an error that says what is wrong with them. */
  read(input: unknown): unknown;
}

/** Returns the same tools, each with the changes that `change` returns for it. */
export function changeTools(
  tools: Record<string, Tool>,
  change: (tool: Tool, name: string) => Partial<Tool>,
): Record<string, Tool> {
  const changed = Object.entries(tools).map(([name, tool]): [string, Tool] => [
    name,
    { ...tool, ...change(tool, name) },
  ]);
  return Object.fromEntries(changed);
}

/**
 * Combines one of the defined tools with its implementation. `narrower` replaces arguments that allow
 * less in this task.
 */
export function createTool<Name extends ToolName>(
  name: Name,
  implementation: Implementation<ToolInput<Name>>,
  narrower: Partial<Record<keyof ToolInput<Name>, z.ZodType>> = {},
): Tool {
  const { reach, description, input: all } = TOOLS[name];
  const input = (all as z.ZodObject).extend(narrower);
  const schema = z.toJSONSchema(input, { io: 'input' }) as JSONSchema7;
  // Without the argument that the model had in mind, the call might do something else.
  const known = input.strict();
  return {
    reach,
    description,
    schema,
    read(given) {
      const { data, error } = readArguments(known, given);
      if (error) throw new Error(`${WRONG_ARGUMENTS}\n${z.prettifyError(error)}`);
      return data;
    },
    ...(implementation as Implementation<unknown>),
  };
}
