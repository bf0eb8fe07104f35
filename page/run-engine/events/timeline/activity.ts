/*
 * Turns the data of an event or chat step into an activity node for the timeline. buildActivity
 * first collects the tool names, because the title, the check for questions to the user and the
 * subagent fields depend on them. Chat steps and other events then take separate paths for title
 * and texts, as they keep these under different keys. Values in the data generally come before
 * those of the semantic envelope, but for the status the envelope comes first. Subagent fields are
 * laid over the finished node last.
 */
import { asRecord, firstText, type JsonRecord } from '#page/foundation/json-value.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { isAskHumanTool } from '../../chat/tool-names.ts';
import { isChatStep, lastWordOf } from '../event-types.ts';
import type { ActivityNode, ActivityStatus, ActivityType, NodeBase } from './node.ts';
import { phaseOf } from './phase.ts';
import { humanizeEventName, read, readIn, safeSubagentLabel, stripTaskTags } from './text.ts';

type ToolNames = Pick<ActivityNode, 'toolkitName' | 'methodName' | 'toolName'>;

export function buildActivity(
  base: NodeBase,
  data: JsonRecord,
  activityType: ActivityType,
  defaultStatus: ActivityStatus,
): ActivityNode {
  const { semantic, eventType } = base;
  const names = toolNames(data);
  const isStep = isChatStep(base);
  // The envelope's status wins, then the data's. The last word of the event type helps only for
  // events that aren't chat steps; a chat step without a status gets defaultStatus.
  const reported =
    semantic?.lifecycle.status ||
    read(data, 'status', 'state') ||
    (isStep ? '' : lastWordOf(eventType));
  const status = toActivityStatus(reported, defaultStatus);
  const isAsk = asksHuman(names);
  const title = isStep
    ? chatStepTitle(base, activityType, data, names)
    : eventTitle(eventType, data, names);
  const texts = isStep ? chatStepTexts(base.legacyStep, data) : eventTexts(data);
  const { correlation, subject, actor } = semantic ?? {};

  // Spreading base last lets its fields win over computed ones of the same name. Empty texts
  // become undefined, so that a missing detail, input or output is not shown as an empty one.
  const node: ActivityNode = {
    kind: 'activity',
    activityType,
    status,
    phase: phaseOf(base, status),
    title: isAsk ? translate('chat.human-toolkit') : stripTaskTags(title),
    // The question is shown elsewhere, where it can be answered.
    detail: (!isAsk && stripTaskTags(texts.detail)) || undefined,
    input: (!isAsk && stripTaskTags(texts.input)) || undefined,
    output: (!isAsk && stripTaskTags(texts.output)) || undefined,
    durationMs: durationOf(data),
    agentId: read(data, 'agent_id', 'agentId') || actor?.id,
    agentName: read(data, 'agent_name', 'agentName', 'agent') || actor?.name,
    taskId: read(data, 'process_task_id', 'task_id', 'taskId') || correlation?.task_id,
    ...names,
    toolCallId: toolCallIdOf(data) || (subject?.type === 'tool_call' && subject.id) || undefined,
    stepId: read(data, 'step_id', 'stepId') || correlation?.step_id,
    activityId: subject?.id || undefined,
    streamFragmentMode: fragmentMode(base, data),
    semanticKind: semantic?.kind,
    semanticCompleteness: semantic?.completeness.state,
    ...base,
  };
  // Needs the resolved status, because a subagent call that reports no status of its own takes
  // over that of the activity.
  const subagent = subagentFields(data, names, status);
  return subagent ? { ...node, ...subagent } : node;
}

/**
 * Keys must be lower case, since toActivityStatus lowers the text before it looks here.
 */
const STATUSES = new Map<string, ActivityStatus>([
  ['pending', 'pending'],
  ['open', 'pending'],
  ['waiting', 'pending'],
  ['assigned', 'pending'],
  ['prepared', 'pending'],
  ['running', 'running'],
  ['active', 'running'],
  ['in_progress', 'running'],
  ['started', 'running'],
  ['dispatched', 'running'],
  ['completed', 'completed'],
  ['complete', 'completed'],
  ['done', 'completed'],
  ['success', 'completed'],
  ['resolved', 'completed'],
  ['failed', 'failed'],
  ['error', 'failed'],
  ['timed_out', 'timed_out'],
  ['outcome_unknown', 'outcome_unknown'],
  ['blocked', 'blocked'],
  ['interrupted', 'interrupted'],
  ['cancelled', 'cancelled'],
  ['canceled', 'cancelled'],
]);

/**
 * The fallback is for empty text only. 'Done' gives 'completed', while a word missing from the map
 * gives 'unknown' instead of hiding behind the fallback.
 */
function toActivityStatus(text: string, fallback: ActivityStatus): ActivityStatus {
  return text ? (STATUSES.get(text.toLowerCase()) ?? 'unknown') : fallback;
}

/**
 * The names may be on the event itself or in its nested tool record. A bare 'name' is accepted
 * only from the tool record.
 */
function toolNames(data: JsonRecord): ToolNames {
  const tool = asRecord(data.tool);
  return {
    toolkitName: readIn([data, tool], 'toolkit_name', 'toolkitName'),
    methodName: readIn([data, tool], 'method_name', 'methodName'),
    toolName: readIn([data, tool], 'tool_name', 'toolName') || read(tool, 'name') || undefined,
  };
}

/** Whether the agent uses the toolkit for asking the user a question. */
function asksHuman({ toolkitName = '', methodName, toolName }: ToolNames): boolean {
  if (!/human/i.test(toolkitName)) return false;
  // Either the method or the tool name may identify the question, so one match is enough; a
  // missing name is tested as an empty string.
  return [methodName, toolName].some((name = '') => isAskHumanTool(toolkitName, name));
}

function namedTool({ toolName, toolkitName, methodName }: ToolNames): string | undefined {
  // Toolkit 'Search' with method 'google' gives 'Search.google'. A method without a toolkit gives
  // no name at all, and a toolkit alone stands for itself.
  return toolName || (methodName && toolkitName && `${toolkitName}.${methodName}`) || toolkitName;
}

function eventTitle(eventType: string, data: JsonRecord, names: ToolNames): string {
  return (
    read(data, 'display_title', 'displayTitle', 'display_label', 'displayLabel') ||
    namedTool(names) ||
    read(data, 'agent_name', 'agentName', 'task_name', 'taskName') ||
    humanizeEventName(eventType)
  );
}

function chatStepTitle(
  { legacyStep, eventType }: NodeBase,
  activityType: ActivityType,
  data: JsonRecord,
  names: ToolNames,
): string {
  // The last resort for each kind of step; chat steps are named by legacyStep, if there is one,
  // rather than by the event type.
  const fallback = () => humanizeEventName(legacyStep || eventType);
  // The tool's name comes before the message, because the message of a tool step holds its input
  // or output. A finished Search.google step with message '3' is thus titled 'Search.google'.
  if (activityType === 'tool') {
    return (
      read(data, 'title') || namedTool(names) || read(data, 'message', 'content') || fallback()
    );
  }
  if (activityType === 'agent') {
    return read(data, 'title', 'agent_name', 'agentName', 'message') || fallback();
  }
  // For the remaining types the message says more than the tool, so the order is reversed here.
  return (
    read(data, 'title', 'message', 'content', 'notice', 'command') ||
    namedTool(names) ||
    read(data, 'agent_name', 'task_name') ||
    fallback()
  );
}

/**
 * An empty string means that there is no such text; buildActivity turns it into undefined.
 */
interface ActivityTexts {
  detail: string;
  input: string;
  output: string;
}

/**
 * Reads only fields meant for display. Raw input or output in the data is not shown, and the
 * event's own display fields come before those of its tool.
 */
function eventTexts(data: JsonRecord): ActivityTexts {
  const tool = asRecord(data.tool);
  const display = asRecord(data.display);
  // Flat display fields win over the nested display record, and 'input' over 'request' within that
  // record.
  const inputOf = (record: JsonRecord, shown: JsonRecord) =>
    read(record, 'display_input', 'displayInput', 'display_request', 'displayRequest') ||
    read(shown, 'input', 'request');
  const outputOf = (record: JsonRecord, shown: JsonRecord) =>
    read(record, 'display_output', 'displayOutput', 'display_response', 'displayResponse') ||
    read(shown, 'output', 'response');
  const shownOfTool = asRecord(tool.display);
  return {
    detail: read(data, 'display_detail', 'displayDetail', 'display_summary', 'displaySummary'),
    input: inputOf(data, display) || inputOf(tool, shownOfTool),
    output: outputOf(data, display) || outputOf(tool, shownOfTool),
  };
}

function chatStepTexts(step: string | null, data: JsonRecord): ActivityTexts {
  const output = read(data, 'output', 'result', 'response');
  // The detail falls back to the output or result, so one text can appear as both detail and
  // output.
  return {
    detail: read(data, 'detail', 'output', 'result', 'reason'),
    input:
      (step === 'terminal' && read(data, 'command')) ||
      // The message of a tool or agent is its input when it starts and its output when it ends.
      (step?.startsWith('activate_') && read(data, 'message')) ||
      read(data, 'input', 'request'),
    output: (step?.startsWith('deactivate_') && read(data, 'message')) || output,
  };
}

function durationOf(data: JsonRecord): number | undefined {
  const duration =
    data.display_duration_ms ?? data.displayDurationMs ?? data.duration_ms ?? data.durationMs;
  // A duration of 0 is valid, hence the type check instead of a truth test. Negative numbers, NaN
  // and numeric strings give undefined.
  const isKnown = typeof duration === 'number' && Number.isFinite(duration) && duration >= 0;
  return isKnown ? duration : undefined;
}

function toolCallIdOf(data: JsonRecord): string {
  const keys = ['tool_call_id', 'toolCallId', 'call_id', 'callId', 'invocation_id', 'invocationId'];
  // The tool_use_id keys are looked up on the event only, not in the tool record. If nothing is
  // found, buildActivity tries the envelope's subject.
  return read(data, ...keys, 'tool_use_id', 'toolUseId') || read(asRecord(data.tool), ...keys);
}

function fragmentMode(
  { semantic, legacyStep }: NodeBase,
  data: JsonRecord,
): ActivityNode['streamFragmentMode'] {
  if (legacyStep === 'decompose_text') return 'exact';
  // Apart from decompose_text steps, a mode is set only for fragments of an activity stream. They
  // count as 'exact' only if the flag is literally true.
  if (semantic?.subject.type !== 'activity_stream') return undefined;
  return data.display_fragment_exact === true ? 'exact' : 'normalized';
}

/** An agent may run another agent as a tool and ask for its result later. */
function subagentFields(
  data: JsonRecord,
  { toolName, methodName }: ToolNames,
  status: ActivityStatus,
): Partial<ActivityNode> | null {
  // Makes spellings comparable: 'run-remote-sub-agent' becomes 'run_remote_sub_agent'.
  const tool = firstText(toolName, methodName).trim().toLowerCase().replaceAll('-', '_');
  const isRemote = tool === 'run_remote_sub_agent';
  const isInvocation = isRemote || tool === 'agent_run_subagent';
  // Null tells buildActivity to leave the node as it is. Asking for a task's output concerns a
  // subagent too, but doesn't start one.
  if (!isInvocation && tool !== 'agent_get_task_output') return null;

  const request = asRecord(data.request);
  const result = asRecord(data.result);
  const hasFailed = read(result, 'error') || read(data, 'subagent_error', 'subagentError');
  const reported =
    read(data, 'subagent_status', 'subagentStatus') || read(result, 'status', 'state');
  const common: Partial<ActivityNode> = {
    subagentAgentId:
      read(data, 'subagent_agent_id', 'subagentAgentId') ||
      read(result, 'agent_id', 'agentId') ||
      undefined,
    subagentTaskId:
      read(data, 'subagent_task_id', 'subagentTaskId') ||
      readIn([request, result], 'task_id', 'taskId'),
  };
  // An error outweighs any reported status. A request for output that reports none leaves
  // subagentStatus unset, since the success of the request says nothing about the subagent.
  if (hasFailed) common.subagentStatus = 'failed';
  else if (reported || isInvocation) common.subagentStatus = toActivityStatus(reported, status);
  // Name, type, provider and model describe a call, so a request for output ends here.
  if (!isInvocation) return common;

  const type =
    read(data, 'subagent_type', 'subagentType') ||
    read(request, 'subagent_type', 'subagentType', 'remote_agent_name', 'remoteAgentName');
  const name =
    readIn([data, request], 'subagent_name', 'subagentName', 'description') ||
    read(result, 'description');
  const provider =
    read(data, 'agent_provider', 'agentProvider') ||
    readIn([data, request, result], 'provider', 'provider_name', 'providerName');
  const model =
    read(data, 'agent_model', 'agentModel') ||
    readIn([data, request, result], 'model', 'model_name', 'modelName');
  // Labels that safeSubagentLabel rejects, such as the type 'a/b', become undefined. A remote call
  // that names no provider gets the fixed one.
  return {
    ...common,
    subagentInvocation: true,
    subagentType: safeSubagentLabel(type) || undefined,
    subagentName: safeSubagentLabel(name) || undefined,
    agentProvider: provider || (isRemote ? 'gemini_agents' : undefined),
    agentModel: model || undefined,
  };
}
