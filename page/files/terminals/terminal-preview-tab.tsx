/*
 * Fills a terminal tab with either an agent's output or a shell of the user. A tab with an
 * agentSourceId looks up its stream among those of the previewed session and shows it under a
 * header with the status, the name and a copy button. Other tabs need the desktop API and wait for
 * the session's folder before they mount a shell. Both kinds open links through the same function,
 * in a browser preview.
 */
import { Check, Copy, SquareTerminal } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { TerminalTab } from '#page/foundation/tabs/preview-tabs.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { useCopying } from '#page/kit/copying.ts';
import { useSessionFolder } from '../session-folder.ts';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { AgentStreamTerminal } from './agent-stream-terminal.tsx';
import { type AgentTerminalStream, useAgentTerminalStreams } from './agent-streams.ts';
import { SessionShellTerminal } from './session-shell-terminal.tsx';
import { StreamDot } from './stream-dot.tsx';

/**
 * Stands outside the components so that it is the same function at each render. A new one would
 * make the terminals' effects close their emulator and open another.
 */
const openLink = (url: string) => getPageTabStore().openBrowserPreview(url);

/** The user's own shell, or the output of an agent's commands. */
export default function TerminalPreviewTab({ tab }: { tab: TerminalTab }) {
  if (tab.agentSourceId) return <AgentTerminalStreamTab sourceId={tab.agentSourceId} />;
  return <SessionShellTerminalTab tab={tab} />;
}

function SessionShellTerminalTab({ tab }: { tab: TerminalTab }) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  const cwd = useSessionFolder();
  if (!desktopApi)
    return <PaneNotice icon={SquareTerminal}>{t('layout.terminal-desktop-only')}</PaneNotice>;
  // The folder isn't known yet. The shell's component keeps the first cwd it gets, so it must not
  // mount before; null is an answer and goes on without a folder.
  if (cwd === undefined) return null;
  // Made from the tab's id, the fallback is the same at each render and after a remount, so the
  // tab finds its shell again.
  const shellId = tab.shellId ?? `session-shell:fallback:${tab.id}`;
  return (
    <SessionShellTerminal
      desktopApi={desktopApi}
      shellId={shellId}
      cwd={cwd}
      onOpenLink={openLink}
    />
  );
}

function AgentTerminalStreamTab({ sourceId }: { sourceId: string }) {
  const { t } = useTranslation();
  // The id joins task and subtask, as in "t:1". Nothing is found once the task is no longer among
  // the previewed ones or its subtask has no output, and a notice takes the place of the terminal.
  const stream = useAgentTerminalStreams().find(({ id }) => id === sourceId);
  if (!stream)
    return <PaneNotice icon={SquareTerminal}>{t('layout.terminal-stream-gone')}</PaneNotice>;
  return (
    <>
      <RowHeader
        leading={<StreamDot status={stream.status} />}
        title={agentStreamTabLabel(stream)}
        actions={<CopyOutput lines={stream.lines} />}
      />
      <AgentStreamTerminal lines={stream.lines} onOpenLink={openLink} />
    </>
  );
}

/**
 * Gives "Ada · Build" for a subtask with a label, and just "Ada" when the label is empty.
 */
function agentStreamTabLabel({ agentName, taskLabel }: AgentTerminalStream): string {
  return taskLabel ? `${agentName} · ${taskLabel}` : agentName;
}

function CopyOutput({ lines }: { lines: string[] }) {
  const { t } = useTranslation();
  const { isCopied, copy } = useCopying();
  return (
    <TooltipButton
      label={t('layout.preview-terminal-copy')}
      onClick={() => void copy(lines.join('\n'))}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
    </TooltipButton>
  );
}
