/*
 * Handles answers and notices that come outside a plan, and shows steps that have no handler of
 * their own. A direct answer goes into the chat and completes the run's execution report. A notice
 * goes to its subtask and the log of the agent that has it, or, without a subtask, to the task's
 * cotList behind a single card in the chat.
 */
import { generateId } from '#page/foundation/ids.ts';
import { logEntry } from '../../transcript/folds/tool-step.ts';
import type { RunStep } from '../../transcript/run-step.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { type RunStream, updateTaskOf } from '../stream/run-stream.ts';
import { changeSubtask } from '../task/subtasks.ts';
import { agentMessage, userMessage } from '../task/task.ts';
import type { StepHandlers } from './step-handler.ts';
import { stepDisplayText } from './step-text.ts';

export const answerSteps: StepHandlers<'wait_confirm' | 'notice' | 'sync'> = {
  /** The agents answered without a plan. */
  async wait_confirm(run, { question, content = '' }) {
    const step = 'wait_confirm';
    updateTaskOf(run, ({ messages }) => {
      const last = messages.at(-1);
      // When the chat has exactly one message, the question isn't added, because that message
      // opened the chat.
      const isAsked = question && messages.length !== 1;
      const isRepeated = last?.role === 'user' && last.content === question;
      // If the user's last message has the same text as the question, it is taken out and added
      // again with this step's name. Messages [A, "Why?"] with question "Why?" thus end as [A,
      // "Why?", answer], not with the question twice.
      const earlier = isAsked && isRepeated ? messages.slice(0, -1) : messages;
      const asked = isAsked
        ? // The user's own message has the files with it.
          [userMessage(question, { attaches: last?.attaches, step, isConfirm: false })]
        : [];
      return {
        hasWaitConfirm: true,
        isPending: false,
        messages: [...earlier, ...asked, agentMessage(content, { step, isConfirm: false })],
      };
    });
    await reportExecutionStatus(run.store, run.projectId, run.taskId, 'completed');
  },

  notice(run, { process_task_id: subtaskId, notice = '' }, step) {
    updateTaskOf(run, ({ taskAssigning, messages, cotList }) => {
      if (subtaskId) {
        const entry = {
          toolkitId: generateId(),
          toolkitName: 'notice',
          toolkitMethods: '',
          message: notice,
          toolkitStatus: 'running' as const,
        };
        const noted = changeSubtask(taskAssigning, subtaskId, ({ toolkits = [] }) => ({
          toolkits: [...toolkits, entry],
        }));
        // Comparing by identity finds the agents that changeSubtask replaced, and only those get a
        // log entry. This relies on it returning the other agents as the same objects, in the same
        // order.
        const agents = noted.map((agent, index) =>
          agent === taskAssigning[index]
            ? agent
            : { ...agent, log: [...agent.log, logEntry(step)] },
        );
        return { taskAssigning: agents };
      }
      // All notices share one card. Later ones only add their text to cotList.
      const hasCard = messages.some((message) => message.step === 'notice_card');
      return {
        cotList: [...cotList, notice],
        ...(!hasCard && { messages: [...messages, agentMessage('', { step: 'notice_card' })] }),
      };
    });
  },

  // Needs to exist although it does nothing: without a handler, the step would be shown in the
  // chat as text.
  sync() {},
};

export function showStep(run: RunStream, _data: object, { step, data }: RunStep): void {
  const message = agentMessage(stepDisplayText(data), { step, isConfirm: false });
  run.store.getState().addMessage(run.taskId, message);
}
