import { createContext, type ReactNode, use } from 'react';
import { recordAnswer } from '#page/run-engine/control/index.ts';
import type { Section } from '../chat/messages/list/use-sections.ts';
import { HumanInputReceiptRow } from '../chat/messages/work-log/message-rows.tsx';
import { isAnsweringOver, readHumanInput } from '../run-reader/index.ts';

/** What the chat knows of the run that is drawn, which is more than its journal tells. */
export const RunSection = createContext<Section | undefined>(undefined);

interface Props {
  interactionId: string | undefined;
  /** Stands for a question that isn't answered here. */
  children: ReactNode;
}

/** Lets the user answer an agent's question as in the chat. */
export function OpenQuestion({ interactionId, children }: Props) {
  const section = use(RunSection);
  const ask = section?.task.messages.find(
    ({ step, interaction }) => step === 'ask' && interaction?.interaction_id === interactionId,
  );
  // Approvals have their buttons above the composer.
  if (!section || !interactionId || !ask || ask.interaction?.interaction_type === 'approval') {
    return children;
  }
  const { taskId, task } = section;
  return (
    <HumanInputReceiptRow
      item={readHumanInput(ask, task.messages)}
      readOnly={isAnsweringOver(task)}
      onResolved={(_, answer) => recordAnswer(taskId, interactionId, answer)}
    />
  );
}
