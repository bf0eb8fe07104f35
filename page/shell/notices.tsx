import { type CSSProperties, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { useStore } from 'zustand';
import { leavingStore } from '#page/foundation/pending-save.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { SIDEBAR_WIDTH } from '#page/kit/components/shell-layout.ts';
import { Toaster, toast } from '#page/kit/components/toaster.tsx';
import { useMediaQuery } from '#page/kit/media-query.ts';

/** Narrower windows have no room for a long notice between the Space's name and the account's button. */
const HAS_WIDE_TOP_BAR = '(min-width: 1130px)';
const MARGIN = 8;
/** That of a session on another device. It has buttons, and the field is at the foot of its page. */
const REMOTE_HEADER_HEIGHT = 61;

/** Shows notices where they cover neither headings nor the buttons and fields in use. */
export function Notices() {
  const { i18n } = useTranslation();
  const { pathname } = useLocation();
  useLeavingNotice();
  const isRtl = i18n.dir() === 'rtl';
  const [start, end] = isRtl ? (['right', 'left'] as const) : (['left', 'right'] as const);
  const aboveComposer = pathname === '/' ? 160 : MARGIN;
  const places = {
    topBar: { position: `top-${end}`, offset: { top: 3, [end]: 52 }, width: '480px' },
    // Its lists seldom reach that far.
    footOfSidebar: {
      position: `bottom-${start}`,
      offset: { bottom: MARGIN, [start]: MARGIN },
      width: `${SIDEBAR_WIDTH - 2 * MARGIN}px`,
    },
    // At the foot of the panel beside a session, or above the composer if that panel is folded, too.
    besideComposer: {
      position: `bottom-${end}`,
      offset: { bottom: aboveComposer, [end]: MARGIN },
      width: 'calc(40vw - 16px)',
    },
    belowRemoteHeader: {
      position: 'top-center',
      offset: { top: REMOTE_HEADER_HEIGHT + MARGIN },
      width: '480px',
    },
  } as const;
  const hasWideTopBar = useMediaQuery(HAS_WIDE_TOP_BAR);
  const narrowPlace = usePageTabStore(({ workspaceSidebarHidden: isHidden }) =>
    isHidden ? 'besideComposer' : 'footOfSidebar',
  );
  const ownPlace = hasWideTopBar ? 'topBar' : narrowPlace;
  const isRemote = pathname.startsWith('/remote-control/');
  const { width, ...place } = places[isRemote ? 'belowRemoteHeader' : ownPlace];
  return (
    <Toaster
      {...place}
      // Notices are as wide as a very small window.
      mobileOffset={{ ...place.offset, bottom: aboveComposer }}
      // Several at once stay clear of the buttons below the top bar.
      gap={5}
      style={{ zIndex: 999999, position: 'fixed', '--width': width } as CSSProperties}
    />
  );
}

/** Most edits are saved before anyone would notice that a click waits for it. */
const NOTICEABLE_MS = 300;

function useLeavingNotice(): void {
  const { t } = useTranslation();
  const isWaiting = useStore(leavingStore, (state) => state.isWaiting);
  useEffect(() => {
    if (!isWaiting) return;
    const id = 'leaving';
    const timer = setTimeout(
      () => toast.loading(t('layout.workspace-save-point-saving'), { id }),
      NOTICEABLE_MS,
    );
    return () => {
      clearTimeout(timer);
      toast.dismiss(id);
    };
  }, [isWaiting, t]);
}
