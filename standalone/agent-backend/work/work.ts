import { mkdir } from 'node:fs/promises';
import { isRecord } from '#api/json.ts';
import { say } from '../../texts/index.ts';
import type { Work } from '../runs/conductor.ts';
import { type Run, Stopped } from '../runs/run.ts';
import type { Agent } from './agent.ts';
import { REFUSED } from './approvals/permissions.ts';
import { askModel } from './ask-model.ts';
import type { Conversation } from './conversation.ts';
import { BROKEN_ARGUMENTS, explainCircle, IN_CIRCLES } from './going-in-circles.ts';
import { INTERRUPTED } from './messages-to-model.ts';
import { type Model, messageOf, type ToolCall } from './model/model.ts';
import { findFault, withNoteOnCall } from './model/useless-answer.ts';
import { retryingModel } from './model/wait-and-retry.ts';
import { hasCalledTools } from './model/weak-model.ts';
import { prepareAgents } from './run-agents.ts';
import { literalActions, literalAnswer, needsModel } from './tasks-without-model.ts';
import { bothEnds } from './tools/short-line.ts';
import { type Approval, changesSomething, type Tool, type ToolResult } from './tools/tool.ts';
import type { Workplace } from './workplace.ts';

/** In characters, at the beginning and at the end. */
const SHOWN_OF_CALL = 200;
/** After each of them, the user decides whether the agent goes on. */
const STEPS_AT_ONCE = 200;
/** In a row. */
const MOST_FAULTS = 2;
const FILE_CHANGES = ['write_file', 'edit_file'];
const UNCHANGED = 'The file is unchanged. If your answer says so, repeat it.';
const LEFT_OUT = 'Error: Not done, because a call before it failed.';
const UNREAD = 'Error: Not done, because you have not read yet what you opened. Read it first.';

/**
 * Carries out tasks. Everything is written down before it happens, so an interrupted run starts
 * here again and continues where it was.
 */
export function createWork(place: Workplace): Work {
  return async (run) => {
    const { question } = run.request;
    run.step('confirmed', { question });
    const folder = await place.folderOf(run.request);
    await mkdir(folder, { recursive: true });
    const agents = await prepareAgents(run, place, folder);
    if (!agents) return;
    try {
      const { answer, isDirect } = await agents.work((agent) => carryOutTask(run, agent));
      const failure = await agents.findFailure(answer);
      if (failure) {
        run.step('agent_summary_end', { content: answer, ...run.draft.end() });
        throw new Error(failure);
      }
      if (isDirect) {
        run.step('wait_confirm', { question, content: answer, ...run.draft.end() });
        return;
      }
      run.step('artifact_manifest', await agents.changes.manifest());
      run.step('end', { message: answer, ...run.draft.end() });
    } catch (error) {
      // Files created before the task ended are still listed for the user.
      const isListed = !(error instanceof Stopped) || error.why === 'skipped';
      if (isListed) run.step('artifact_manifest', await agents.changes.manifest());
      throw error;
    } finally {
      await agents.close();
    }
  };
}

async function carryOutTask(run: Run, agent: Agent): Promise<string> {
  const { conversation, model, tools } = agent;
  const known = conversation.lastAnswer();
  if (!model) return known ?? workLiterally(run, agent);
  const answer = known ?? (await workWithModel(run, agent, model));
  return withNoteOnCall(answer, tools, model);
}

/** Does only what the task names literally, and answers with the results. */
async function workLiterally(run: Run, agent: Agent): Promise<string> {
  const { conversation, tools, task } = agent;
  const actions = literalActions(task);
  // For example a task that the user added to the plan.
  if (actions.length === 0) throw new Error(needsModel());
  const calls = actions.map(({ call }) => call);
  if (!tools.open_page && calls.some(({ name }) => name === 'open_page')) {
    throw new Error(
      say(
        'There is no browser that could open a page here. The desktop application brings one for its agents.',
      ),
    );
  }
  const last = conversation.entries.at(-1);
  if (last && 'told' in last) conversation.add({ said: messageOf('', calls), calls });
  await carryOutCalls(run, agent);
  await run.mayGoOn();
  const answer = literalAnswer(actions, conversation.lastResults());
  conversation.add({ said: messageOf(answer, []), calls: [] });
  return answer;
}

/** Asks the model and carries out its calls until it answers. */
async function workWithModel(run: Run, agent: Agent, given: Model): Promise<string> {
  const { conversation, lead, shownWork, tools } = agent;
  const hasWorked = conversation.isAnswered || lead.isAnswered;
  const model = retryingModel(given, run, (notice) => shownWork.tell(notice), hasWorked);
  const isNew = !hasCalledTools(model.id);
  /** What the model was told about its latest answers, in a row. */
  let told: string[] = [];
  let isToldUnchanged = false;
  for (let steps = 0; ; steps++) {
    if (steps > 0 && steps % STEPS_AT_ONCE === 0) await askToGoOn(run, agent, steps);
    await carryOutCalls(run, agent);
    await run.mayGoOn();
    const isUnchanged = hasJustFailedToChange(conversation);
    const answer = await askModel(run, agent, model, { isNew, told });
    shownWork.used(answer.tokens);
    const fault = findFault(answer, { tools, told });
    if (fault) {
      if (fault.failure) shownWork.withdraw();
      else shownWork.keep();
      if (fault.failure && told.length >= MOST_FAULTS) throw fault.failure(model);
      told.push(fault.advice);
      const said = answer.text ? [{ said: answer.message, calls: [], model: model.id }] : [];
      conversation.add(...said, { told: fault.advice });
      continue;
    }
    told = [];
    if (conversation.circles.isStuckWith(answer.calls)) {
      throw explainCircle(model, conversation.entries, answer.calls);
    }
    const { message: said, calls, tokens } = answer;
    const entry = { said, calls, tokens, model: model.id };
    if (calls.length === 0 && isUnchanged && !isToldUnchanged) {
      // Some models say that they have made a change that has just failed.
      isToldUnchanged = true;
      shownWork.keep();
      conversation.add(entry, { told: UNCHANGED });
      continue;
    }
    conversation.add(entry);
    // The user may have paused the run while the model was answering.
    await run.mayGoOn();
    if (calls.length === 0) return answer.text;
    const words = answer.text || answer.remark;
    if (words) shownWork.note(words);
    else shownWork.withdraw();
  }
}

/** Whether the last thing that the agent did was a change to a file that failed, unless the user refused it. */
function hasJustFailedToChange({ entries }: Conversation): boolean {
  const last = entries.findLast((one) => 'result' in one || ('told' in one && one.task));
  if (!last || !('result' in last) || !FILE_CHANGES.includes(last.call.name)) return false;
  return /^(Error|Not run): /.test(last.result) && last.result !== `Error: ${REFUSED}`;
}

/** Long work may cost more than the user expects. */
async function askToGoOn(run: Run, agent: Agent, steps: number): Promise<void> {
  const { decision } = await run.ask({
    interaction_type: 'approval',
    ...agent.asker,
    title: say('Long task'),
    question: say('The agent has taken {count} steps and is not done yet. Should it go on?', {
      count: steps,
    }),
    allowed_scopes: ['once'],
  });
  if (decision && 'decision' in decision && decision.decision === 'approved') return;
  run.stop('skipped');
  run.signal.throwIfAborted();
}

/** Carries out the calls in the agent's last answer that have no result yet. */
async function carryOutCalls(run: Run, agent: Agent): Promise<void> {
  const { conversation, tools } = agent;
  const open = conversation.openCalls();
  const toRun = open.flatMap(({ call, hasBegun }) => (hasBegun ? [] : call));
  let asked: Map<ToolCall, Asked> | undefined;
  let hasFailed = false;
  let hasNews = false;
  for (const { call, hasBegun } of open) {
    await run.mayGoOn();
    const { needsEarlier = false, asksAhead } = tools[call.name] ?? {};
    let result: ToolResult = INTERRUPTED;
    if (!hasBegun) {
      if (asksAhead) asked ??= await askAhead(agent, toRun);
      result =
        hasFailed && needsEarlier
          ? LEFT_OUT
          : await carryOut(run, agent, call, { hasNews, asked: asked?.get(call) });
    }
    hasFailed ||= needsEarlier && (hasBegun || String(result).startsWith('Error: '));
    hasNews ||= typeof result === 'object' && Boolean(result.hasNews);
    if (typeof result === 'string') conversation.add({ result, call });
    else conversation.add({ result: result.text, call, picture: result.picture });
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
 * Returns the result for the model, even if the call fails. `hasNews` means that the calls before it in
 * the same answer have shown something that the agent hasn't read yet.
 */
async function carryOut(
  run: Run,
  agent: Agent,
  call: ToolCall,
  { hasNews, asked }: { hasNews: boolean; asked?: Asked },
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
    if (hasNews && (await tool.isFinal?.(input))) return UNREAD;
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
      return shownWork.use(label, (how) => tool.use(input, { ...how, isConfirmed }));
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
