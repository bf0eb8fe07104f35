/*
 * Keeps one zoom percentage for a pane and lets two inputs change it: the wheel, and a row of
 * buttons. Both use the same step functions, which stop at 50 and 200. The caller attaches `pane`
 * to the element that should listen, passes the hook's whole result to the controls, and scales
 * the content by `percent` itself.
 */
import { RotateCcw, ZoomIn, ZoomOut } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatPercent } from '#page/foundation/texts/formats.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';

const STEP = 10;

/**
 * From 190 a step gives 200, and from 200 it gives 200 again, as 210 is cut back.
 */
const zoomIn = (percent: number) => Math.min(200, percent + STEP);
const zoomOut = (percent: number) => Math.max(50, percent - STEP);

export function useZoom() {
  const [percent, setPercent] = useState(100);

  /** The pane's ref: its wheel zooms while Control or Command is held. */
  const pane = useCallback((element: HTMLElement | null) => {
    function handleWheel(event: WheelEvent): void {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      // The step function itself is passed, so it gets the latest percentage. The listener is
      // added once and would otherwise keep counting from an old value.
      setPercent(event.deltaY > 0 ? zoomOut : zoomIn);
    }
    // React's own listeners can't prevent the window's zoom.
    element?.addEventListener('wheel', handleWheel, { passive: false });
    return () => element?.removeEventListener('wheel', handleWheel);
  }, []);
  return { percent, setPercent, pane };
}

export function ZoomControls({ percent, setPercent }: ReturnType<typeof useZoom>) {
  const { t } = useTranslation();
  return (
    <div className="flex h-8 shrink-0 items-center justify-center gap-1 border-ds-hairline-subtle-default border-b text-ds-ink-muted-default text-ds-text-meta">
      <IconButton label={t('layout.zoom-out')} onClick={() => setPercent(zoomOut)}>
        <ZoomOut aria-hidden />
      </IconButton>
      <span className="w-9 text-center tabular-nums">{formatPercent(percent)}</span>
      <IconButton label={t('layout.zoom-in')} onClick={() => setPercent(zoomIn)}>
        <ZoomIn aria-hidden />
      </IconButton>
      <span aria-hidden className="h-4 w-px bg-ds-hairline-default-default" />
      <IconButton label={t('layout.reset-zoom')} onClick={() => setPercent(100)}>
        <RotateCcw aria-hidden />
      </IconButton>
    </div>
  );
}
