import { useEffect, useRef } from 'react';
import { getHost } from '#page/foundation/host.tsx';
import type { AgentWebview } from '#page/run-engine/chat/index.ts';

/** The agent may still be at its last step in the page. */
const SHOWN_AFTER_MS = 400;

/** Holds the place where the host shows an agent's browser, for the user to work in. */
export function LiveBrowser({ view }: { view: AgentWebview }) {
  const area = useRef<HTMLDivElement>(null);
  const { id } = view;
  useEffect(() => {
    const { desktopApi } = getHost();
    const element = area.current;
    if (!element || !desktopApi) return;
    const place = () => {
      const { left: x, top: y, width, height } = element.getBoundingClientRect();
      desktopApi.setSize({ x, y, width, height });
    };
    const sizes = new ResizeObserver(place);
    sizes.observe(element);
    const timer = setTimeout(() => {
      place();
      void desktopApi.showWebview(id);
    }, SHOWN_AFTER_MS);
    return () => {
      clearTimeout(timer);
      sizes.disconnect();
      void desktopApi.hideAllWebview();
    };
  }, [id]);
  return (
    <div ref={area} className="relative min-h-0 flex-1">
      {view.img && <img src={view.img} alt="" className="size-full object-contain opacity-60" />}
    </div>
  );
}
