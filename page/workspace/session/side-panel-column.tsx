/*
 * Draws the column beside a session, at full width with the summary or folded to a rail. Whether
 * it is visible is decided by the owner: the button calls back, and the new value returns through
 * the props. The only state kept here is the scope of the summary, which is passed on to the
 * panel. Folding hides the content without unmounting it, so the scope survives, while a change of
 * mode builds the frame anew.
 */
import { PanelRightClose, PanelRightOpen } from 'lucide-react';
import { type Ref, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SessionMode } from '#api/backend.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import {
  SIDE_PANEL_RAIL_WIDTH_CLASS,
  SIDE_PANEL_WIDTH_CLASS,
} from '#page/kit/components/shell-layout.ts';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { SessionSidePanel } from '../screens.ts';
import { SESSION_SIDE_PANEL_ID } from './chat-width.ts';
import { WorkforceView } from './workforce-view.tsx';

interface Props {
  /** Null until it is known who works in the session. */
  mode: SessionMode | null;
  /**
   * Used only as a key, so that another project starts with its workforce view closed.
   */
  projectId: string | null;
  isVisible: boolean;
  onToggle: () => void;
}

interface ColumnProps extends Props {
  /** Otherwise the panel follows the window, whose width changes at once. */
  isUsersChoice: boolean;
}

/** The right-hand column, which collapses to a narrow rail. */
export function SidePanelColumn({ isUsersChoice, ...props }: ColumnProps) {
  // While the mode is null the column keeps its width and stays blank, so the chat doesn't shift
  // when the mode arrives. The mode as key means that a switch, say from 'single-agent' to
  // 'workforce', sets the scope back to 'latest'.
  const { mode, isVisible } = props;
  return (
    <div
      id={SESSION_SIDE_PANEL_ID}
      className={joinClassNames(
        'h-full shrink-0 overflow-hidden',
        isUsersChoice && 'transition-[width] duration-200 ease-out',
        isVisible ? SIDE_PANEL_WIDTH_CLASS : `${SIDE_PANEL_RAIL_WIDTH_CLASS} rounded-s-[16px]`,
      )}
    >
      {mode && <SummarySidePanelFrame key={mode} {...props} mode={mode} />}
    </div>
  );
}

/**
 * The intersection takes null out of the mode, so the frame is only rendered once the mode is
 * known.
 */
function SummarySidePanelFrame({
  mode,
  projectId,
  isVisible,
  onToggle,
}: Props & { mode: SessionMode }) {
  const { t } = useTranslation();
  const [scope, setScope] = useState<'latest' | 'all'>('latest');
  const content = useRef<HTMLDivElement>(null);
  const toggle = useRef<HTMLButtonElement>(null);
  // What is hidden would take the keyboard's focus with it.
  useLayoutEffect(() => {
    // Runs after the DOM has changed but before painting, while the focused element can still be
    // found. Focus outside the content, for example in the chat, is left alone.
    if (!isVisible && content.current?.contains(document.activeElement)) toggle.current?.focus();
  }, [isVisible]);
  // The button has to stay outside the inert element, or nobody could unfold the panel. Inert
  // keeps the faded content from being clicked or reached with the keyboard. In workforce mode the
  // view wraps the panel and hands it the button for the agent header.
  return (
    <div className="relative size-full">
      <SidePanelToggle ref={toggle} mode={mode} isVisible={isVisible} onToggle={onToggle} />
      <div
        ref={content}
        inert={!isVisible}
        className={joinClassNames(
          // Keeps its width inside the rail, so that its content isn't laid out again.
          SIDE_PANEL_WIDTH_CLASS,
          'flex h-full flex-col transition-opacity duration-200',
          !isVisible && 'opacity-0',
        )}
      >
        <RowHeader
          border={false}
          // Beside the button that hides the panel.
          className="ps-11"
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
          {mode === 'workforce' ? (
            <WorkforceView key={projectId}>
              {(button) => <SessionSidePanel scope={scope} agentHeaderAction={button} />}
            </WorkforceView>
          ) : (
            <SessionSidePanel scope={scope} />
          )}
        </div>
      </div>
    </div>
  );
}

/**
 * The ref arrives as an ordinary prop, and the frame uses it to move the focus here.
 */
interface ToggleProps extends Omit<Props, 'projectId'> {
  ref: Ref<HTMLButtonElement>;
}

/** Stays in its place; when only the rail is left, all of it can be clicked. */
function SidePanelToggle({ ref, mode, isVisible, onToggle }: ToggleProps) {
  const { t } = useTranslation();
  // Picks the text by mode and state: a visible workforce panel gives
  // 'layout.hide-workforce-panel', any other folded one 'layout.show-side-panel'.
  const panel = mode === 'workforce' ? 'workforce-panel' : 'side-panel';
  const label = t(isVisible ? `layout.hide-${panel}` : `layout.show-${panel}`);
  const Icon = isVisible ? PanelRightClose : PanelRightOpen;
  // Folded, the wrapper fills the rail, and the button's ::after stretches to the nearest
  // positioned ancestor, which is this wrapper. Giving the row in between a position would shrink
  // the clickable area to that row. Unfolded, the wrapper is only as large as the button's row, so
  // the rest of the header can be clicked.
  return (
    <div
      className={joinClassNames(
        'absolute start-0 top-0 z-10 px-ds-8',
        !isVisible && 'h-full w-full',
      )}
    >
      <div className="flex h-row-header items-center">
        <TooltipButton
          ref={ref}
          label={label}
          tooltip={{
            side: isVisible ? 'bottom' : 'left',
            content: (
              <ShortcutTooltipContent label={label} shortcutId="toggle-session-side-panel" />
            ),
          }}
          aria-expanded={isVisible}
          aria-controls={SESSION_SIDE_PANEL_ID}
          onClick={onToggle}
          // Pressed, a scaled button would no longer reach over the rail.
          className={isVisible ? undefined : 'after:absolute after:inset-0 active:scale-none'}
        >
          <Icon aria-hidden className="rtl:-scale-x-100" />
        </TooltipButton>
      </div>
    </div>
  );
}
