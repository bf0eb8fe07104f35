import { RotateCcw, ZoomIn, ZoomOut } from 'lucide-react';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatPercent } from '#page/foundation/texts/formats.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';

const STEP = 10;

interface Zoom {
  percent: number;
  /** Takes the wheel while Control or Command is held. */
  pane: RefObject<HTMLDivElement | null>;
  zoomBy: (step: number) => void;
  reset: () => void;
}

export function useZoom(): Zoom {
  const [percent, setPercent] = useState(100);
  const pane = useRef<HTMLDivElement>(null);
  const zoomBy = (step: number) =>
    setPercent((current) => Math.min(200, Math.max(50, current + step)));

  useEffect(() => {
    const element = pane.current;
    function handleWheel(event: WheelEvent): void {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      zoomBy(event.deltaY > 0 ? -STEP : STEP);
    }
    // React's own listeners can't prevent the window's zoom.
    element?.addEventListener('wheel', handleWheel, { passive: false });
    return () => element?.removeEventListener('wheel', handleWheel);
  });
  return { percent, pane, zoomBy, reset: () => setPercent(100) };
}

export function ZoomControls({ percent, zoomBy, reset }: Zoom) {
  const { t } = useTranslation();
  return (
    <div className="flex h-8 shrink-0 items-center justify-center gap-1 border-ds-hairline-subtle-default border-b text-ds-ink-muted-default text-ds-text-meta">
      <IconButton label={t('layout.zoom-out')} onClick={() => zoomBy(-STEP)}>
        <ZoomOut aria-hidden />
      </IconButton>
      <span className="w-9 text-center tabular-nums">{formatPercent(percent)}</span>
      <IconButton label={t('layout.zoom-in')} onClick={() => zoomBy(STEP)}>
        <ZoomIn aria-hidden />
      </IconButton>
      <span aria-hidden className="h-4 w-px bg-ds-hairline-default-default" />
      <IconButton label={t('layout.reset-zoom')} onClick={reset}>
        <RotateCcw aria-hidden />
      </IconButton>
    </div>
  );
}
