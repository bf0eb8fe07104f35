/*
 * Picks the card for one message through checks whose order matters: questions and the end of a
 * run first, then special contents, then ordinary text, and last the notes. An end message brings
 * the output files, either below its text or alone. In a shared task those files go through
 * toForeignFile and offer no view of the changes.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import type { ChatMessage, ChatStore } from '#page/run-engine/chat/index.ts';
import { toForeignFile } from '../../../run-reader/index.ts';
import { chooseModel } from '../../task-controls.ts';
import { AssistantMessageCard } from '../cards/assistant-message-card.tsx';
import { ThinkingNotesCard } from '../interactions/thinking-notes-card.tsx';
import { useFileOpening } from '../run-files/open-file.ts';
import { RunFilesCard } from '../run-files/run-files-card.tsx';
import { AgentEndMessage } from './agent-end-message.tsx';

interface Props {
  chatStore: ChatStore;
  taskId: string;
  message: ChatMessage;
  /**
   * An end message uses this as it is; an ordinary one is typed out only if it isn't a draft.
   */
  isTyped: boolean;
  isDraft: boolean;
  thinkingNotes?: string[];
  deletedFileCount?: number;
  scanStatus?: string;
  isFileListTruncated: boolean;
}

/** Renders an agent's message according to its kind. */
export const TurnMessage = memo(function TurnMessage({
  chatStore,
  taskId,
  message,
  isTyped,
  isDraft,
  thinkingNotes,
  deletedFileCount,
  scanStatus,
  isFileListTruncated,
}: Props) {
  const { t } = useTranslation();
  const { id, step, content, attaches, fileList } = message;
  // Questions are shown in the work log, and above the composer while they are open.
  if (step === 'ask') return null;
  // Handled before the 'skip' check, so an end message with that very text is shown literally.
  if (step === 'end') {
    const files = (
      <OutputFiles
        chatStore={chatStore}
        taskId={taskId}
        files={fileList}
        deletedCount={deletedFileCount}
        scanStatus={scanStatus}
        isTruncated={isFileListTruncated}
      />
    );
    // Without a closing text the files still have to appear, so they stand alone instead of being
    // the card's footer.
    if (!content) return files;
    return (
      <AssistantMessageCard id={id} content={content} typewriter={isTyped} deferredFooter={files} />
    );
  }
  // The content 'skip' is a marker, not text for the user, and is replaced by a translated
  // sentence.
  if (content === 'skip') {
    return <AssistantMessageCard id={id} content={t('chat.no-reply-task-continues')} />;
  }
  // An 'agent_end' without content falls through to the last check and renders nothing.
  if (step === 'agent_end' && content) {
    const { agent_name } = message;
    return <AgentEndMessage id={id} content={content} attaches={attaches} agentName={agent_name} />;
  }
  // `isWhole` is false while the message is a draft or partial. The model button appears only if
  // the message carries `settings`.
  if (content) {
    return (
      <AssistantMessageCard
        id={id}
        content={content}
        typewriter={isTyped && !isDraft}
        isWhole={!isDraft && !message.isPartial}
        attaches={attaches}
        deferredFooter={message.settings && <ModelChoice taskId={taskId} />}
      />
    );
  }
  // Reached only without content. A notice card needs at least one note, so an empty list renders
  // nothing.
  if (step !== 'notice_card' || !thinkingNotes?.length) return null;
  return <ThinkingNotesCard notes={thinkingNotes} />;
});

/** Leads from a task that had no usable model to where one is set up. */
function ModelChoice({ taskId }: Pick<Props, 'taskId'>) {
  const { t } = useTranslation();
  return (
    <Button
      variant="secondary"
      size="sm"
      className="self-start"
      onClick={() => chooseModel(taskId)}
    >
      {t('layout.select-model-cta')}
    </Button>
  );
}

interface OutputFilesProps extends Pick<Props, 'chatStore' | 'taskId'> {
  files: ChatMessage['fileList'];
  deletedCount?: number;
  scanStatus?: string;
  isTruncated: boolean;
}

function OutputFiles(props: OutputFilesProps) {
  const { chatStore, taskId, files, deletedCount, scanStatus, isTruncated } = props;
  const { t } = useTranslation();
  const isPlayback = useStore(chatStore, ({ tasks }) => tasks[taskId]?.type === 'share');
  // The folder comes from the active Space, not from a project's Space as in RunFilesGroup.
  const rootFolder = useSpaceStore(
    ({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']?.rootPath,
  );
  // One of the user's own files may have the same path as one of a shared task.
  const { canOpenFile, openFile } = useFileOpening(isPlayback ? null : rootFolder);
  // In playback, the files get the not-shared label in place of the change viewer. Otherwise the
  // task id serves as the run id for the review preview.
  return (
    <RunFilesCard
      files={isPlayback ? files?.map(toForeignFile) : files}
      deletedCount={deletedCount}
      scanStatus={scanStatus}
      truncated={isTruncated}
      canOpenFile={canOpenFile}
      onOpen={openFile}
      {...(isPlayback
        ? { missingLabel: t('chat.file-not-shared') }
        : { onViewChanges: () => getPageTabStore().openReviewPreview({ runId: taskId }) })}
    />
  );
}
