import { Maximize2, PanelRightClose, PanelRightOpen } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import type { SessionMode } from '#api/backend.ts';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import {
  SIDE_PANEL_RAIL_WIDTH_CLASS,
  SIDE_PANEL_WIDTH_CLASS,
} from '#page/kit/components/shell-layout.ts';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { SessionSidePanel, WorkforceOverlay } from '../screens.ts';
import { SESSION_SIDE_PANEL_ID } from './chat-width.ts';

interface Props {
  /** Null until it is known who works in the session. */
  mode: SessionMode | null;
  projectId: string | null;
  isVisible: boolean;
  onToggle: () => void;
}

/** The right-hand column, which collapses to a narrow rail. */
export function SidePanelColumn(props: Props) {
  const { mode, isVisible } = props;
  return (
    <div
      id={SESSION_SIDE_PANEL_ID}
      className={joinClassNames(
        'h-full shrink-0 overflow-hidden transition-[width] duration-200 ease-out',
        isVisible ? SIDE_PANEL_WIDTH_CLASS : `${SIDE_PANEL_RAIL_WIDTH_CLASS} rounded-s-[16px]`,
      )}
    >
      {mode && <SummarySidePanelFrame key={mode} {...props} mode={mode} />}
    </div>
  );
}

function SummarySidePanelFrame({
  mode,
  projectId,
  isVisible,
  onToggle,
}: Props & { mode: SessionMode }) {
  const { t } = useTranslation();
  const [scope, setScope] = useState<'latest' | 'all'>('latest');
  const isTeam = mode === 'workforce';
  return (
    <div className="group/side-panel relative size-full">
      <div
        inert={!isVisible}
        className={joinClassNames(
          // Keeps its width inside the rail, so that its content isn't laid out again.
          SIDE_PANEL_WIDTH_CLASS,
          'flex h-full flex-col transition-opacity duration-200',
          !isVisible && 'opacity-40 group-hover/side-panel:opacity-80',
        )}
      >
        <RowHeader
          border={false}
          leading={<SidePanelToggle {...{ mode, isVisible, onToggle }} />}
          title={t('layout.session-summary')}
          actions={
            <ChoiceField
              size="sm"
              aria-label={t('layout.session-summary-scope')}
              value={scope}
              options={[
                { id: 'latest', label: t('layout.session-summary-latest-only') },
                { id: 'all', label: t('layout.session-summary-all') },
              ]}
              onChange={setScope}
            />
          }
        />
        <div className="min-h-0 flex-1 overflow-hidden rounded-[16px]">
          <SessionSidePanel
            scope={scope}
            agentHeaderAction={isTeam && <WorkforceView key={projectId} />}
          />
        </div>
      </div>
      {!isVisible && <ShowSidePanel onClick={onToggle} />}
    </div>
  );
}

function SidePanelToggle({ mode, isVisible, onToggle }: Omit<Props, 'projectId'>) {
  const { t } = useTranslation();
  const panel = mode === 'workforce' ? 'workforce-panel' : 'side-panel';
  const label = t(isVisible ? `layout.hide-${panel}` : `layout.show-${panel}`);
  const Icon = isVisible ? PanelRightClose : PanelRightOpen;
  return (
    <TooltipButton
      label={label}
      tooltip={{
        content: <ShortcutTooltipContent label={label} shortcutId="toggle-session-side-panel" />,
      }}
      aria-expanded={isVisible}
      aria-controls={SESSION_SIDE_PANEL_ID}
      onClick={onToggle}
    >
      <Icon aria-hidden className="rtl:-scale-x-100" />
    </TooltipButton>
  );
}

/** The entire rail is a button that opens the panel. */
function ShowSidePanel({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation();
  const label = t('layout.show-side-panel');
  return (
    <TooltipSimple
      content={<ShortcutTooltipContent label={label} shortcutId="toggle-session-side-panel" />}
      side="left"
    >
      <button
        type="button"
        aria-label={label}
        aria-expanded={false}
        aria-controls={SESSION_SIDE_PANEL_ID}
        onClick={onClick}
        className="absolute inset-0 flex cursor-pointer items-center justify-center outline-none focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset"
      >
        <IconGlyph icon={PanelRightOpen} className="rtl:-scale-x-100" />
      </button>
    </TooltipSimple>
  );
}

/** A button that opens the workforce view, and the view itself. */
function WorkforceView() {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  // The workspace stays mounted behind the home page, but its overlays must close.
  const { pathname } = useLocation();
  if (isOpen && isHomeOrSettingsPath(pathname)) setIsOpen(false);
  // Loaded when it is first opened; afterwards it fades out.
  const wasOpened = useRef(false);
  if (isOpen) wasOpened.current = true;
  return (
    <>
      <TooltipButton
        label={t(isOpen ? 'layout.close' : 'layout.expand-workforce')}
        tooltip={{ side: 'bottom' }}
        aria-pressed={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Maximize2 aria-hidden />
      </TooltipButton>
      {wasOpened.current && <WorkforceOverlay open={isOpen} onClose={() => setIsOpen(false)} />}
    </>
  );
}
