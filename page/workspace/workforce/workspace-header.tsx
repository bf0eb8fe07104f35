import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { findAgentType } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { agentName } from '../run-reader/index.ts';
import { showWorkspace } from './workspaces.ts';

export function AgentTitle({ agent, className }: { agent: TaskAgent; className?: string }) {
  return (
    <h3
      dir="auto"
      className={joinClassNames(
        'font-semibold text-ds-text-body-large',
        findAgentType(agent.type)?.textColor,
        className,
      )}
    >
      {agentName(agent)}
    </h3>
  );
}

/** The head of one agent's workspace, with the way back to the whole team. */
export function WorkspaceHeader({ task, children }: { task: ShownTask; children?: ReactNode }) {
  const { t } = useTranslation();
  return (
    <header className="flex shrink-0 flex-wrap items-center gap-3">
      <TooltipButton label={t('layout.back')} onClick={() => showWorkspace(task)}>
        <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
      </TooltipButton>
      {children}
    </header>
  );
}
