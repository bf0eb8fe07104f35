/*
 * Draws the bar above a chat: a way back, the project's name, the tokens used and a switch for the
 * preview panel. Name and tokens come in as props, while the two buttons read and change the page
 * tab store directly, so the parent passes no handlers. The ref from the width hook must stay on
 * the outer row, as the choice to leave out the token total depends on it.
 */
import { ArrowLeft, Coins, PanelRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { selectSessionPreview, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { AnimatedTokenCount } from './messages/cards/animated-token-count.tsx';
import { useIsNarrowerThan } from './narrow-element.ts';

/**
 * Below this width only the token total goes; the name is truncated at 200 px in either case.
 */
const CHAT_HEADER_COMPACT_WIDTH = 460;

interface Props {
  /** Tokens used by the shown task. */
  totalTokens?: number;
  projectName?: string;
}

/**
 * Without a count, the total reads zero rather than disappearing. Without a name, the heading is
 * left out and the spacer still keeps the preview button at the far end.
 */
export function ChatHeader({ totalTokens = 0, projectName }: Props) {
  const [measure, isCompact] = useIsNarrowerThan(CHAT_HEADER_COMPACT_WIDTH);
  return (
    <div ref={measure} className="flex h-11 shrink-0 items-center gap-2 px-2">
      <BackButton />
      {projectName && (
        <h1 dir="auto" title={projectName} className="max-w-[200px] truncate font-bold">
          {projectName}
        </h1>
      )}
      <div className="flex-1" />
      {!isCompact && <TokenTotal tokens={totalTokens} />}
      <PreviewButton />
    </div>
  );
}

function BackButton() {
  const { t } = useTranslation();
  // Going back means showing the `workforce` tab; the browser's history isn't involved.
  const showTab = usePageTabStore((state) => state.setActiveWorkspaceTab);
  return (
    <TooltipButton
      label={t('layout.back-tooltip')}
      tooltip={{ variant: 'instant', side: 'bottom' }}
      onClick={() => showTab('workforce')}
    >
      <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
    </TooltipButton>
  );
}

function TokenTotal({ tokens }: { tokens: number }) {
  const { t } = useTranslation();
  return (
    <span className="flex items-center gap-1 text-ds-ink-muted-default text-ds-text-meta">
      <Coins aria-hidden className="size-3.5" />
      <span>
        {t('chat.token-total-label')} <AnimatedTokenCount value={tokens} />
      </span>
    </span>
  );
}

function PreviewButton() {
  const { t } = useTranslation();
  const isOpen = usePageTabStore((state) => selectSessionPreview(state).open);
  const toggle = usePageTabStore((state) => state.toggleSessionPreview);
  // One text serves as both the button's label and its tooltip, so the two can't disagree about
  // what a click will do.
  const label = t(isOpen ? 'layout.close-preview-tooltip' : 'layout.open-preview-tooltip');
  return (
    <TooltipButton
      label={label}
      tooltip={{
        content: <ShortcutTooltipContent label={label} shortcutId="toggle-preview-panel" />,
        variant: 'instant',
        side: 'bottom',
        compact: true,
      }}
      aria-pressed={isOpen}
      className={PRESSED_CLASS}
      onClick={({ currentTarget }) => {
        // `isOpen` is still the value from before the toggle. True therefore means that this click
        // closes the panel, and only then does the button give up focus.
        toggle();
        if (isOpen) currentTarget.blur();
      }}
    >
      <PanelRight aria-hidden className="rtl:-scale-x-100" />
    </TooltipButton>
  );
}
