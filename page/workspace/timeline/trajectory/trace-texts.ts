/*
 * Turns timeline nodes and statuses into the words and categories that the detailed log shows. One
 * function maps a node to a category, the key into the table of labels and colours, and another
 * builds the summary of the closed line from the texts the node has. The tables hold translation
 * keys for the caller to translate, whereas the summaries call `translate` directly, outside
 * React, so a component that shows them has to render again when the language changes.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type {
  ActivityNode,
  ActivityStatus,
  InteractionNodeStatus,
  PlanTaskStatus,
  RunStatus,
  TimelineNode,
} from '#page/run-engine/events/index.ts';
import { shownAgentName } from '../../run-reader/index.ts';

/** The text and the colours of each kind of line. */
export const TRACE_CATEGORIES = {
  user: [
    'chat.timeline-user',
    'bg-ds-category-blue-background-default text-ds-category-blue-text-strong',
  ],
  context: [
    'chat.timeline-context',
    'bg-ds-category-slate-background-default text-ds-category-slate-text-strong',
  ],
  assistant: [
    'chat.timeline-assistant',
    'bg-ds-category-indigo-background-default text-ds-category-indigo-text-strong',
  ],
  agent: [
    'chat.timeline-agent',
    'bg-ds-category-purple-background-default text-ds-category-purple-text-strong',
  ],
  tool: [
    'chat.timeline-tool',
    'bg-ds-category-teal-background-default text-ds-category-teal-text-strong',
  ],
  'input-required': [
    'chat.input-required',
    'bg-ds-category-amber-background-default text-ds-category-amber-text-strong',
  ],
  file: [
    'chat.timeline-file',
    'bg-ds-category-green-background-default text-ds-category-green-text-strong',
  ],
} as const;

/**
 * Derived from the table, so a new entry there is a valid category without a change here.
 */
export type TraceCategory = keyof typeof TRACE_CATEGORIES;

/**
 * Rows of tool invocations do not pass through here; their view names the 'tool' category itself.
 */
export function getTraceRowRole(node: TimelineNode): TraceCategory {
  switch (node.kind) {
    case 'message':
      // The role is used as the category unchanged, so each role that a message can have needs an
      // entry in TRACE_CATEGORIES.
      return node.role;
    case 'interaction':
      return 'input-required';
    case 'artifact':
      return 'file';
    case 'activity':
      // An activity of any type but 'agent' is filed under context, together with the kinds that
      // fall to the default.
      return node.activityType === 'agent' ? 'agent' : 'context';
    default:
      return 'context';
  }
}

/** What a line says while it is closed. */
export function summarizeTraceRow(node: TimelineNode): string {
  switch (node.kind) {
    case 'message':
      return node.content;
    case 'interaction':
      // The user is asked where the answer is given.
      return (node.status !== 'requested' && node.prompt) || translate('chat.human-input');
    case 'activity':
      // The input steps in when the detail is missing or empty: title 'Search', no detail and
      // input 'tea' give 'Search · tea'.
      return joinTexts(activityTitle(node), node.detail || node.input);
    case 'notice':
      return joinTexts(node.title, node.content);
    case 'step':
      return joinTexts(node.title, node.summary);
    case 'plan':
      // The first text that is not empty wins, unlike a step, whose title and summary are joined.
      return node.title || node.summary || translate('chat.plan');
    case 'artifact':
      return node.relativePath || node.path;
    case 'run_status':
      return translate('chat.run-status');
    case 'unknown':
      return translate('chat.unsupported-event');
  }
}

/** An agent's turn is titled with the agent's name. */
export function activityTitle({ activityType, title }: ActivityNode): string {
  return activityType === 'agent' ? shownAgentName(title) : title;
}

/**
 * Missing and empty texts are dropped before joining, so no separator is left over: 'Plan',
 * undefined and 'Done' give 'Plan · Done', and no texts at all give an empty string.
 */
export function joinTexts(...texts: (string | undefined)[]): string {
  return texts.filter(Boolean).join(' · ');
}

export type ShownStatus = RunStatus | InteractionNodeStatus | PlanTaskStatus | ActivityStatus;

/**
 * `satisfies` makes type checking fail when a status has no text, which is why look-ups by
 * ShownStatus need no fallback.
 */
export const STATUS_TEXTS = {
  pending: 'chat.tool-status-pending',
  running: 'chat.tool-status-running',
  waiting_for_user: 'chat.status-waiting-for-user',
  blocked: 'chat.timeline-blocked',
  cancelling: 'chat.status-cancelling',
  cancelled: 'chat.timeline-cancelled',
  completed: 'chat.timeline-completed',
  failed: 'chat.timeline-failed',
  interrupted: 'chat.timeline-interrupted',
  skipped: 'chat.response-skipped',
  requested: 'chat.status-requested',
  responded: 'chat.status-responded',
  expired: 'chat.status-expired',
  timed_out: 'chat.status-timed-out',
  outcome_unknown: 'chat.status-outcome-unknown',
  unknown: 'chat.status-unknown',
} as const satisfies Record<ShownStatus, string>;
