import { createContext, type ReactNode, use } from 'react';
import type { Section } from '../chat/messages/list/use-sections.ts';
import { HumanInputReceiptRow } from '../chat/messages/work-log/message-rows.tsx';
import { findOpenCard, isAnsweringOver, readHumanInput } from '../run-reader/index.ts';

/** What the chat knows of the run that is drawn, which is more than its journal tells. */
export const RunSection = createContext<Section | undefined>(undefined);

/**
 * The card in which an open question is answered, as in the chat. There is none for what is answered in the
 * composer, nor before the question's turn comes.
 */
export function useAnswerCard(interactionId: string | undefined): ReactNode {
  const section = use(RunSection);
  if (!section || !interactionId) return null;
  const { taskId, task } = section;
  const ask = task.messages.find(
    ({ step, interaction }) => step === 'ask' && interaction?.interaction_id === interactionId,
  );
  const item = ask && readHumanInput(ask, task.messages);
  if (!item || !findOpenCard(item)) return null;
  return <HumanInputReceiptRow taskId={taskId} item={item} readOnly={isAnsweringOver(task)} />;
}
