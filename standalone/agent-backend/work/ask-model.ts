import { isRecord } from '#api/json.ts';
import type { Run } from '../runs/run.ts';
import type { Agent } from './agent.ts';
import { takeWrittenCalls, withMeantCalls } from './meant-calls.ts';
import { countPictures } from './messages-to-model.ts';
import { withoutBegunCall } from './model/calls-in-text.ts';
import { type ContextWindow, findContextWindow, shareOf } from './model/context-window.ts';
import { limitIn, quirksOf, remember } from './model/learned-from-refusals.ts';
import type { Answer, Model } from './model/model.ts';
import { ModelFailed } from './model/model-failed.ts';
import { GOOD_WINDOW } from './model/own-server.ts';
import { lengthOfOthers } from './model/refused-tools.ts';
import { hasCalledTools, noteToolCaller } from './model/weak-model.ts';
import { isLong, olderHalf, olderHalfAndTasks, sumUp } from './shorten-conversation.ts';
import { MOST_PICTURES } from './tools/pictures.ts';

/** What the refusals of a question have led to until now. */
interface Tried {
  /** Set while pictures may be the reason. */
  mostPictures?: number;
  /** How many tokens the model seems to take at once. */
  limit?: number;
  /** Whether older messages were summed up, as far as they could be. */
  isShortened?: true;
  /** Whether connectors' tools are left out that had no room. */
  hasFewerTools?: true;
  /** Whether the earlier tasks are left out. */
  isTaskAlone?: true;
  /** Whether what helps may say nothing about the next questions. */
  isPassing?: boolean;
}

interface Refused {
  refusal: ModelFailed;
  /** How many there were in the question. */
  pictures: number;
  tried: Tried;
}

interface Known {
  /** Whether the model had never called a tool properly when this work began. */
  isNew: boolean;
  /** What it was told about its latest answers, in a row. */
  told: string[];
}

/** Asks for the agent's next step. If the service refuses the conversation, sends less of it. */
export async function askModel(
  run: Run,
  agent: Agent,
  model: Model,
  known: Known,
): Promise<Answer> {
  const { conversation, tools, instructions, shownWork, onCall } = agent;
  const { signal } = run;
  await agent.renewTools?.(tools);
  const isCaller = hasCalledTools(model.id);
  const onText = (read: () => string) =>
    shownWork.write(isCaller ? read : () => withoutBegunCall(read()));
  const contextWindow = await findContextWindow(model, signal);
  if (isLong(conversation, contextWindow))
    await sumUp(agent, model, signal, olderHalf(conversation, contextWindow));
  const usual = quirksOf(model.id).mostPictures ?? MOST_PICTURES;
  const tried: Tried = {};
  for (;;) {
    const { mostPictures = usual, limit, isTaskAlone, isPassing } = tried;
    const messages = await conversation.messages({ model: model.id, mostPictures }, isTaskAlone);
    try {
      const answer = await model.ask({ instructions, messages, tools, signal, onCall, onText });
      if (mostPictures < usual && !isPassing) remember(model.id, { mostPictures });
      if (limit && !isPassing) {
        remember(model.id, { contextWindow: limit });
        model.ownServer?.correct(limit);
      }
      if (isTaskAlone) conversation.forgetEarlierTasks();
      if (answer.calls.some(({ input }) => isRecord(input))) noteToolCaller(model.id);
      if (answer.calls.length > 0) return withMeantCalls(answer, tools);
      return takeWrittenCalls(answer, agent, { ...known, isCaller });
    } catch (error) {
      if (!(error instanceof ModelFailed) || !error.refused) throw error;
      tried.isPassing ||= error.isPassing;
      const refused = { refusal: error, pictures: countPictures(messages), tried };
      const remedy = await findRemedy(refused, agent, model, signal);
      if (!remedy) {
        throw error.refused === 'length' ? withAdvice(error, model, contextWindow) : error;
      }
      Object.assign(tried, remedy);
    }
  }
}

/** Returns what to try next so that the service may accept the question, or null. */
async function findRemedy(
  { refusal, pictures, tried }: Refused,
  agent: Agent,
  model: Model,
  signal: AbortSignal,
): Promise<Tried | null> {
  const { conversation } = agent;
  const isTooLong = refusal.refused === 'length';
  if (isTooLong && !tried.hasFewerTools && !tried.isPassing) {
    const length = lengthOfOthers(agent.tools);
    const limit = limitIn(refusal.reason, conversation.tokens + length);
    if (length > shareOf(limit)) {
      // From now on, only as many are offered as there is room for.
      remember(model.id, { contextWindow: limit });
      return { hasFewerTools: true };
    }
  }
  // Some services take only a few pictures, and refuse the whole question. Others take none.
  if (pictures > (isTooLong ? 1 : 0)) return { mostPictures: Math.floor(pictures / 2) };

  const limit = isTooLong ? limitIn(refusal.reason, conversation.tokens) : tried.limit;
  const shorter: Tried = { mostPictures: undefined, limit, isShortened: true };
  const stated = (await findContextWindow(model, signal)) ?? limit ?? null;
  // Some servers take less than they say.
  const contextWindow = stated && Math.min(stated, limit ?? stated);
  // Services say in many ways that a question is too long, or that they can't read what another
  // model has said. A summary is plain text.
  const older = isTooLong
    ? olderHalf(conversation, contextWindow)
    : olderHalfAndTasks(conversation, contextWindow);
  const mayHelp = isTooLong || !tried.isShortened;
  if (mayHelp && (await sumUp(agent, model, signal, older))) return shorter;

  // A single message that breaks the service's rules must not end the session.
  const mayLeaveOut = !tried.isTaskAlone && !refusal.repeat && conversation.hasEarlierTasks;
  return mayLeaveOut ? { ...shorter, isTaskAlone: true } : null;
}

/** Models on the user's own computer often have a smaller context window than they could. */
function withAdvice(
  error: ModelFailed,
  { ownServer }: Model,
  contextWindow: ContextWindow,
): ModelFailed {
  if (!ownServer || (contextWindow ?? 0) >= GOOD_WINDOW) return error;
  return new ModelFailed(`${error.reason} ${ownServer.advice}`);
}
