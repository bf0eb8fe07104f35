/*
 * Finds the question a blocked subtask is waiting for and shows it with a button that leads to the
 * chat. `findAskOf` picks the message from the task in the store, so the box comes and goes with
 * it. Approval requests appear as plain text, other questions as Markdown. Nothing is answered
 * here: the button closes the workforce and requests focus for the chat.
 */
import { CircleHelp } from 'lucide-react';
import { use } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import {
  type ChatMessage,
  type ChatTask,
  type Subtask,
  splitApproval,
} from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { findLiveAsk } from '../../chat/composer/bottom-box-state.ts';
import { CompactMarkdown } from '../../chat/messages/cards/compact-markdown.tsx';
import { CloseWorkforce } from '../close-workforce.ts';

interface Props {
  task: ShownTask;
  subtask: Subtask;
}

/** The question that keeps a subtask waiting. It is answered in the chat. */
export function WaitingQuestion({ task, subtask }: Props) {
  const { t } = useTranslation();
  const close = use(CloseWorkforce);
  // The selector has to return a stored message, not a copy. `useStore` compares by identity, and
  // a new object each time would make it render without end.
  const ask = useStore(task.chat, ({ tasks }) => findAskOf(tasks[task.taskId], subtask));
  if (!ask) return null;
  const { interaction, content } = ask;
  // An empty question also falls back to the content of the message.
  const question = interaction?.question || content.trim();

  function answer(): void {
    close();
    getPageTabStore().requestWorkspaceChatFocus();
  }
  return (
    <section
      aria-label={t('chat.control-input-required')}
      className="mb-2 flex gap-2 rounded-card border border-ds-border-warning-transparent-default bg-ds-neutral-subtle-default p-3 text-ds-text-base"
    >
      <IconGlyph icon={CircleHelp} className="mt-0.5 text-ds-warning-text" />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-2">
        <h4 className="font-semibold">{t('chat.control-input-required')}</h4>
        {interaction?.interaction_type === 'approval' ? (
          <ApprovalQuestion question={question} />
        ) : (
          <CompactMarkdown content={question} className="select-text" />
        )}
        <Button size="sm" onClick={answer}>
          {t('workforce.answer-in-chat')}
        </Button>
      </div>
    </section>
  );
}

/** It names files and pages, whose names aren't Markdown. */
function ApprovalQuestion({ question }: { question: string }) {
  const { title, details } = splitApproval(question);
  // What follows in the title explains the buttons in the chat.
  const [asked] = title.split('\n', 1);
  return (
    <div className="wrap-anywhere select-text">
      <p dir="auto">{asked}</p>
      {details && (
        <p dir="auto" className="line-clamp-4 whitespace-pre-wrap text-ds-ink-muted-default">
          {details}
        </p>
      )}
    </div>
  );
}

function findAskOf(task: ChatTask | undefined, subtask: Subtask): ChatMessage | undefined {
  if (!task || subtask.status !== 'blocked') return undefined;
  // The agent that holds this subtask, needed for questions that don't name a subtask.
  const agent = task.taskAssigning.find(({ tasks }) => tasks.some(({ id }) => id === subtask.id));
  // The live question comes first and so wins over those in the queue. It may be missing, hence
  // the optional access below.
  return [findLiveAsk(task), ...task.askList].find((ask) => {
    const { process_task_id: id, agent: asker = ask?.agent_name } = ask?.interaction ?? {};
    // An id settles the match alone, even if the agent differs. Without one, the asker may be
    // given by agent id or by type, and the question appears at each blocked subtask of that
    // agent. The check for an asker keeps a missing name from matching a missing agent.
    return id ? id === subtask.id : asker && [agent?.agent_id, agent?.type].includes(asker);
  });
}
