import type { SessionMode } from '#api/backend.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { useIsNarrowerThan } from '../../narrow-element.ts';
import { ModelEffortMenu } from '../models/model-effort-menu.tsx';
import { useHasModel } from '../models/model-readiness.ts';
import { ApprovalModeMenu } from './approval-mode-menu.tsx';
import { SessionModeToggle } from './session-mode-toggle.tsx';

const COMPOSER_FOOTER_COMPACT_WIDTH = 460;

interface Props {
  sessionMode: SessionMode;
  /** Without it, the mode is only shown. */
  onSessionModeChange?(mode: SessionMode): void;
  /** The session that a chosen model and effort apply to; without it, new sessions. */
  projectId?: string;
  disabled?: boolean;
}

/** Who works, how freely, and with which model. */
export function ComposerFooter({
  sessionMode,
  onSessionModeChange,
  projectId,
  disabled = false,
}: Props) {
  const [measure, compact] = useIsNarrowerThan(COMPOSER_FOOTER_COMPACT_WIDTH);
  const hasModel = useHasModel(projectId);
  const spaceId = useSpaceStore(
    ({ projectIdIndex, activeSpaceId }) =>
      (projectId && projectIdIndex[projectId]) || activeSpaceId || undefined,
  );
  return (
    <div
      ref={measure}
      className={joinClassNames(
        'flex items-center gap-x-2 px-1.5 py-1',
        // Where texts are long, the model has a line of its own; its name gives way only then.
        !compact && 'flex-wrap',
      )}
    >
      <div className="flex shrink-0 items-center gap-0.5">
        <SessionModeToggle
          value={sessionMode}
          onValueChange={onSessionModeChange}
          compact={compact}
        />
        <ApprovalModeMenu spaceId={spaceId} disabled={disabled} compact={compact} />
      </div>
      <ModelEffortMenu
        // Without a model nothing can be written, until one is chosen here.
        disabled={disabled && hasModel}
        projectId={projectId}
        readOnly={!onSessionModeChange && !projectId}
        className={joinClassNames('ms-auto', compact ? 'max-w-56' : 'max-w-full')}
      />
    </div>
  );
}
