/** What a user can do to a run. Whatever fails is thrown, as a `Refusal` where its reason is known. */

export { answerQuestion, isBeingAnswered, recordAnswer } from './answer-question.ts';
export {
  type Decision,
  decideApproval,
  isInteractionStillPending,
  submitInteractionDecision,
} from './decide-approval.ts';
export { deleteSession } from './delete-session.ts';
export { deleteSpace } from './delete-space.ts';
export { deleteTask } from './delete-task.ts';
export { endSession, isSessionEnded } from './end-session.ts';
export { replyFromDevice, sendFromDevice, takeOverQueue } from './from-device.ts';
export { followModels, hasModel } from './has-model.ts';
export { cancelRun, findInterruptedRun, refreshRuns, resumeRun } from './interrupted-run.ts';
export { removeQueuedMessage, sendQueuedNow } from './message-queue.ts';
export { mergeAttachments, type OutgoingMessage } from './outgoing-message.ts';
export { continueTask, pauseTask } from './pause-task.ts';
export { Unsent } from './refusal.ts';
export { renameSession } from './rename-session.ts';
export { sendMessage } from './send-message.ts';
export { resolveSessionMode } from './session-mode.ts';
export { startSending } from './start-sending.ts';
export { forceStop, type ShownTask, skipTask, stopTask } from './stop-task.ts';
export { discardAttachments, findMissing } from './stored-attachments.ts';
export { findOpenAsk, isTaskBusy } from './task-state.ts';
export { withdrawPlan } from './withdraw-plan.ts';
