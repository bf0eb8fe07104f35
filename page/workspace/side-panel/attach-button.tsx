import { Paperclip } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';
import { mergeAttachments } from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { changeDraft, getDraft } from '../drafts/session-drafts.ts';
import { chooseSessionFiles } from './choose-session-files.ts';

interface Props {
  projectId: string;
  /** The active task. Undefined while another run is the current one: no files can be attached then. */
  taskId: string | undefined;
}

/** Each session needs an instance of its own, because leaving a session cancels its uploads. */
export function AttachButton({ projectId, taskId }: Props) {
  const { t } = useTranslation();
  const [isAttaching, setIsAttaching] = useState(false);
  const getLeavingSignal = useLeavingSignal();

  async function attach() {
    const chat = getProjectStore().getActiveChatStore(projectId);
    if (!taskId || !chat || isAttaching) return;
    const signal = getLeavingSignal();
    setIsAttaching(true);
    const chosen = await chooseSessionFiles(signal);
    if (signal.aborted) return;
    setIsAttaching(false);
    if (chat.getState().activeTaskId !== taskId) return;
    changeDraft(projectId, { files: mergeAttachments(getDraft(projectId).files, chosen) });
  }
  const label = t('layout.session-panel-attach-files');
  const reason = t('layout.session-panel-add-files-unavailable');
  const button = (
    <IconButton label={label} disabled={!taskId} isBusy={isAttaching} onClick={() => void attach()}>
      <Paperclip aria-hidden />
    </IconButton>
  );
  return (
    <TooltipSimple content={taskId ? label : reason} variant="instant" side="bottom">
      {taskId ? (
        button
      ) : (
        // A disabled button can't be focused, so its reason would stay unknown.
        // biome-ignore lint/a11y/noNoninteractiveTabindex: see above.
        <span role="note" tabIndex={0} aria-label={reason}>
          {button}
        </span>
      )}
    </TooltipSimple>
  );
}
