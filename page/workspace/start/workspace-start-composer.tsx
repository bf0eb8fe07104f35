import { type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { isStartTab } from '#page/foundation/tabs/workspace-tab.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { focusIfFree, MENU_CLOSED_MS } from '#page/kit/focus-at-end.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { AgentAvatar } from '../agents/agent-avatar.tsx';
import { BottomBox } from '../chat/composer/bottom-box.tsx';
import { useModelReadiness } from '../chat/composer/models/model-readiness.ts';
import { useSkillPrompt } from '../chat/link-parameters.ts';
import {
  changeStartDraft,
  getStartDraft,
  useStartDraft,
  useStartMode,
} from '../drafts/start-draft.ts';
import { FieldMeanwhile } from './field-meanwhile.tsx';
import { startSession } from './start-session.ts';
import { WorkforceStrip } from './workforce-strip.tsx';

interface Props {
  /** "new-project": shown inside an empty session. */
  variant?: 'workspace' | 'new-project';
  /** The open side panel leaves less room. */
  isBesidePanel?: boolean;
}

/** The start of a session: who works on it, and what the task is. */
export function WorkspaceStartComposer({ variant = 'workspace', isBesidePanel = false }: Props) {
  const { t } = useTranslation();
  const field = useRef<HTMLDivElement>(null);
  const { text, files, isStarting, typedMeanwhile, place, composerId } = useStartDraft();
  const activeProjectId = useProjectStore((state) => state.activeProjectId);
  const [mode, setMode] = useStartMode(variant === 'new-project' ? activeProjectId : null);
  const { hasModel, isConfigLoaded } = useModelReadiness();
  const space = useSpaceStore((state) => state.getActiveSpace());
  const isReadOnly = space !== null && isLegacySpace(space);
  useSkillPrompt((prompt) => changeStartDraft({ text: prompt }));
  useFocusRequests(field);

  return (
    <section
      aria-label={t('layout.workspace-header')}
      data-variant={variant}
      className={joinClassNames(
        'flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-y-auto py-8',
        // Both variants have the composer at the same place, although in an empty session a header
        // and a rail of 40 px take some of the room.
        variant === 'new-project'
          ? 'ps-14 pe-4 pb-[calc(--spacing(8)+var(--spacing-row-header))]'
          : 'px-14',
        isBesidePanel && 'ps-4',
      )}
    >
      <div className="flex w-full max-w-[600px] flex-col gap-6">
        <div className="flex min-w-0 flex-wrap items-end gap-x-4 gap-y-3">
          <h1 className={joinClassNames(DISPLAY_CLASS, 'flex min-h-10 items-center')}>
            {t('layout.cowork-with')}
          </h1>
          {mode === 'single-agent' ? (
            <span className={joinClassNames(DISPLAY_CLASS, 'flex items-center gap-3')}>
              <span className="size-10 overflow-hidden rounded-[12px]">
                <AgentAvatar agentType="single_agent" fullBleed />
              </span>
              {t('layout.workspace-session-single-agent')}
            </span>
          ) : (
            <WorkforceStrip />
          )}
        </div>
        <BottomBox
          // Nothing of one Space can be brought back by undoing in another.
          key={composerId}
          noModelOverlay={isConfigLoaded && !hasModel}
          sessionMode={mode}
          onSessionModeChange={setMode}
          inputProps={{
            value: text,
            onChange: (changed) => changeStartDraft({ text: changed }),
            // Its files may arrive after the user has gone to another Space.
            onSend: (hasMovedOn) => void startSession(mode, space?.id, hasMovedOn),
            files,
            // An upload may end after the user who began it has left, or has gone to another Space.
            onFilesChange: (change) =>
              changeStartDraft({ files: change(getStartDraft(place).files) }, place),
            draftId: `start-of-${composerId}`,
            disabled: !hasModel || isStarting || isReadOnly,
            textareaRef: field,
            placeholder: t(
              isReadOnly ? 'layout.spaces-legacy-readonly-hint' : 'layout.project-task-placeholder',
            ),
          }}
        />
        {isStarting && <FieldMeanwhile composer={field} text={typedMeanwhile} place={place} />}
      </div>
    </section>
  );
}

const DISPLAY_CLASS = 'font-semibold text-ds-text-page tracking-tight';

/** Lets other screens focus the composer. */
function useFocusRequests(field: RefObject<HTMLElement | null>): void {
  const requestId = usePageTabStore((state) => state.workspaceChatFocusRequestId);
  const tab = usePageTabStore((state) => state.activeWorkspaceTab);
  useEffect(() => {
    if (requestId === 0 || !isStartTab(tab)) return;
    focusIfFree(field.current);
    const timer = setTimeout(() => focusIfFree(field.current), MENU_CLOSED_MS);
    return () => clearTimeout(timer);
  }, [requestId, tab, field]);
}
