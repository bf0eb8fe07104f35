import type { JSONSchema7 } from 'ai';
import { z } from 'zod';
import { TOOLS, type ToolInput, type ToolName } from '../tools.ts';

/** What a call would do that the user may want to be asked about. */
export interface Wish {
  /** Names the kind of action to the user. */
  title: string;
  /** The exact command, or the file with its change. */
  question: string;
  /** What it is done to. */
  target: string;
  /** The user's answer for the whole task holds for all wishes with the same key. */
  key: string;
  changesSomething: boolean;
  /** Such a step passes without a question when the user lets the agents decide. */
  isRoutine: boolean;
  writesFile?: boolean;
  /** It is about versions of files elsewhere, for which a Space has a rule of its own. */
  reachesRemote?: boolean;
}

/** How the user sees a call: what is used, how, and on what. */
export interface Label {
  kit: string;
  method: string;
  input: string;
}

export interface ToolUse {
  signal: AbortSignal;
  /** Shows output while it comes. */
  print(text: string): void;
  /** Tells of a file that was written. */
  wrote(path: string): void;
}

export type ToolResult = string | { text: string; picture: string };

/** Something that an agent can do; what it throws is told to the model. */
export interface Tool {
  description: string;
  schema: JSONSchema7;
  /** Fails with what is wrong with the arguments. */
  read(input: unknown): unknown;
  /** A tool without one shows itself in its own way. */
  label?(input: unknown): Label;
  /** Null when nobody needs to be asked. */
  wish?(input: unknown): Promise<Wish | null>;
  use(input: unknown, how: ToolUse): Promise<ToolResult>;
  /** It only waits, for the user or for agents with logs of their own, so it can begin anew. */
  canBeginAgain?: boolean;
}

interface Deeds<Input> {
  label?(input: Input): Label;
  wish?(input: Input): Promise<Wish | null>;
  use(input: Input, how: ToolUse): Promise<ToolResult>;
  canBeginAgain?: boolean;
}

/** Gives one of the tools that have a name and arguments their deeds. */
export function createTool<Name extends ToolName>(name: Name, deeds: Deeds<ToolInput<Name>>): Tool {
  const { description, input } = TOOLS[name];
  return {
    description,
    schema: plainSchema(input),
    read(given) {
      // Some models give null for what they leave out.
      const known = Object.entries(Object(given)).filter(([, value]) => value !== null);
      const { data, error } = input.safeParse(Object.fromEntries(known));
      if (error) throw new Error(`The arguments are wrong.\n${z.prettifyError(error)}`);
      return data;
    },
    ...(deeds as Deeds<unknown>),
  };
}

const LIMITS = ['minLength', 'minItems', 'exclusiveMinimum', 'maximum', 'default'] as const;

/** Without limits, which some model services don't know and refuse: calls are checked when they come. */
function plainSchema(input: z.ZodType): JSONSchema7 {
  const { $schema: _, ...schema } = z.toJSONSchema(input, {
    io: 'input',
    override({ jsonSchema }) {
      for (const limit of LIMITS) delete jsonSchema[limit];
    },
  });
  return schema as JSONSchema7;
}
