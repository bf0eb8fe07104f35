import { firstText } from '#page/foundation/json-value.ts';
import {
  type ChatTask,
  formatToolTitle,
  isAskHumanTool,
  isPreparation,
} from '#page/run-engine/chat/index.ts';
import { withoutMarks } from './without-marks.ts';

/** One thing that an agent does or has done. */
export interface WorkStep {
  id: string;
  title: string;
  detail: string;
}

/** What the agents of the task have done so far, in the order of the run. */
export function workStepsOf({ taskAssigning }: Pick<ChatTask, 'taskAssigning'>): WorkStep[] {
  return taskAssigning
    .flatMap(({ agent_id, name, log }) => log.map((entry) => ({ agent_id, name, entry })))
    .sort((a, b) => (a.entry.timelineSequence ?? 0) - (b.entry.timelineSequence ?? 0))
    .flatMap(({ agent_id, name, entry: { step, data, timelineSequence } }, index) => {
      if (step !== 'activate_toolkit' && step !== 'activate_agent') return [];
      const toolkit = firstText(data.toolkit_name);
      const method = firstText(data.method_name);
      const detail = firstText(data.message).trim();
      const tool = formatToolTitle(toolkit, method);
      const isTool = step === 'activate_toolkit' && tool !== '';
      if (!detail || (isTool && isPreparation(method))) return [];
      const id = `${agent_id}:${timelineSequence ?? index}`;
      const title = isTool ? tool : name;
      // What a tool was given stands there as it is.
      if (isTool && !isAskHumanTool(toolkit, method)) return { id, title, detail };
      // A folded step has no room for empty lines.
      return { id, title, detail: withoutMarks(detail).replace(/\n\s*\n/g, '\n') };
    });
}

/** Its agents may still do something, or wait for an answer. */
export function isTaskAtWork({ status, hasWaitConfirm }: ChatTask): boolean {
  return status !== 'finished' && !hasWaitConfirm;
}
