import { isRecord } from '#api/json.ts';
import type { Run } from '../runs/run.ts';
import type { Agent } from './agent.ts';
import { BROKEN_ARGUMENTS, IN_CIRCLES } from './going-in-circles.ts';
import { INTERRUPTED } from './messages-to-model.ts';
import type { ToolCall } from './model/model.ts';
import { bothEnds } from './tools/shorten.ts';
import {
  type Approval,
  changesSomething,
  type Opened,
  type Tool,
  type ToolResult,
} from './tools/tool.ts';

/** In characters, at the beginning and at the end. */
const SHOWN_OF_CALL = 200;
const LEFT_OUT = 'Error: Not done, because a call before it failed.';

/** Carries out the calls in the agent's last answer that have no result yet. */
export async function carryOutCalls(run: Run, agent: Agent): Promise<void> {
  const { conversation, tools } = agent;
  const open = conversation.openCalls();
  const toRun = open.flatMap(({ call, hasBegun }) => (hasBegun ? [] : call));
  let asked: Map<ToolCall, Asked> | undefined;
  let hasFailed = false;
  const unread: Opened[] = [];
  for (const [index, { call, hasBegun }] of open.entries()) {
    await run.mayGoOn();
    const { needsEarlier = false, asksAhead, showRest } = tools[call.name] ?? {};
    const isFollowed = open.slice(index + 1).some((next) => tools[next.call.name]?.showRest);
    let result: ToolResult = INTERRUPTED;
    if (!hasBegun) {
      if (asksAhead) asked ??= await askAhead(agent, toRun);
      result =
        hasFailed && needsEarlier
          ? LEFT_OUT
          : await carryOut(run, agent, call, { unread, isFollowed, asked: asked?.get(call) });
    }
    const isError = String(result).startsWith('Error: ');
    hasFailed ||= needsEarlier && (hasBegun || isError);
    if (typeof result === 'object') {
      if (result.opened) unread.push(result.opened);
      conversation.add({ result: result.text, call, picture: result.picture });
      continue;
    }
    // After an error, those that follow are left out.
    const rest = showRest && (isError || !isFollowed) && (await run.unlessStopped(showRest()));
    conversation.add({ result: rest ? `${result}\n${rest}` : result, call });
  }
}

/** A question to the user about a call whose turn comes later. */
interface Asked {
  approval: Approval;
  /** Whether the user has seen this very call. */
  answer: Promise<boolean>;
}

async function askAhead(
  { tools, conversation, permissions, asker, reviewer }: Agent,
  calls: ToolCall[],
): Promise<Map<ToolCall, Asked>> {
  const asked = new Map<ToolCall, Asked>();
  for (const call of calls) {
    const tool = tools[call.name];
    const isRefused = conversation.circles.isEnoughOf(call);
    if (!tool?.asksAhead || isRefused || typeof call.input === 'string') continue;
    try {
      const approval = await tool.approval?.(tool.read(call.input));
      if (!approval) continue;
      const answer = permissions.obtain(approval, asker, reviewer);
      answer.catch(() => {});
      asked.set(call, { approval, answer });
    } catch {
      // The agent learns what is wrong when the call has its turn.
    }
  }
  return asked;
}

/**
 * Returns the result for the model, even if the call fails. `unread` is what the calls before it in the
 * same answer have opened.
 */
async function carryOut(
  run: Run,
  agent: Agent,
  call: ToolCall,
  { unread, isFollowed, asked }: { unread: Opened[]; isFollowed: boolean; asked?: Asked },
): Promise<ToolResult> {
  const { tools, conversation, shownWork, permissions, changes } = agent;
  if (conversation.circles.isEnoughOf(call)) return IN_CIRCLES;
  try {
    const tool = tools[call.name];
    if (!tool) {
      const reason = agent.explainMissing?.(call.name);
      const others = `There are: ${Object.keys(tools).join(', ')}`;
      throw new Error(`There is no tool ${call.name}. ${reason ?? others}`);
    }
    if (!isRecord(call.input)) throw new Error(explainBroken(call.input));
    const input = tool.read(call.input);
    for (const opened of unread) {
      if (await tool.isFinal?.(input, opened)) throw new Error(explainUnread(unread));
    }
    // Who allowed another call for the whole task may not know all that this one does.
    const isSeen = await asked?.answer;
    const label = tool.label?.(input);
    const approval = isSeen ? asked?.approval : await findApproval(run, agent, tool, input);
    const isConfirmed =
      isSeen ||
      (approval ? await permissions.obtain(approval, agent.asker, agent.reviewer) : false);
    await run.mayGoOn();
    const use = async () => {
      run.signal.throwIfAborted();
      if (!tool.canBeginAgain) conversation.add({ begun: call.id });
      return shownWork.use(label, (how) => tool.use(input, { ...how, isConfirmed, isFollowed }));
    };
    // A loading page or a remote server may not react when the run is stopped.
    if (!approval || !changesSomething(approval)) return await run.unlessStopped(use());
    const target = approval.writesFile ? approval.target : undefined;
    const what = `${call.name}: ${label?.noted ?? label?.input ?? ''}`;
    const change = () => noting(run.signal, agent, what, use);
    const result = await run.unlessStopped(
      changes.during(change, target, { isCommand: approval.command !== undefined }),
    );
    await permissions.noteDone(approval);
    return result;
  } catch (error) {
    run.signal.throwIfAborted();
    return `Error: ${(error as Error).message}`;
  }
}

function explainUnread(opened: Opened[]): string {
  const names = opened.map(({ name }) => `"${name}"`).join(', ');
  return `Not done, because calls before it have opened what you have not read yet: ${names}. Read that, and then make this call again if it is still right.`;
}

/** The model's service shows it an empty object in place of what it wrote. */
function explainBroken(input: unknown): string {
  const written = typeof input === 'string' ? input : JSON.stringify(input);
  return `${BROKEN_ARGUMENTS} Write them again, whole. If they were too long for one answer, work in smaller steps. You wrote:\n${bothEnds(written, SHOWN_OF_CALL)}`;
}

/** The user also sees what can't even be tried, such as a change to a passage that isn't there. */
async function findApproval(
  run: Run,
  { shownWork }: Agent,
  tool: Tool,
  input: unknown,
): Promise<Approval | null> {
  try {
    return (await tool.approval?.(input)) ?? null;
  } catch (error) {
    run.signal.throwIfAborted();
    await shownWork.use(tool.label?.(input), () => Promise.reject(error));
    throw error;
  }
}

/** The list of changes is complete even if the agent forgets to mention one in a summary. */
async function noting(
  signal: AbortSignal,
  { name, conversation, lead }: Agent,
  what: string,
  change: () => Promise<ToolResult>,
): Promise<ToolResult> {
  signal.throwIfAborted();
  const changed = what.replace(/\s+/g, ' ');
  const note = (state?: 'begun' | 'failed') => {
    conversation.add({ changed, state });
    if (lead !== conversation) lead.add({ changed: `${name}: ${changed}`, state });
  };
  note('begun');
  try {
    const result = await change();
    note(typeof result === 'object' && result.hasFailed ? 'failed' : undefined);
    return result;
  } catch (error) {
    // Whatever was stopped in the middle may have taken effect.
    if (!signal.aborted) note('failed');
    throw error;
  }
}
