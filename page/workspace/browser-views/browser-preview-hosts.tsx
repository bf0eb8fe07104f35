/*
 * Mounts a webview for the browser tabs of the project on screen and of those hidden in roughly
 * the last ten minutes. A map from project to the time of hiding decides who stays: one effect
 * dates a project as it leaves the screen, another sweeps out the old ones. Dropping a project
 * from the map unmounts its webviews, and that closes their views.
 */
import { useEffect, useState } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { BrowserPreviewWebview } from './browser-preview-webview.tsx';

const PREVIEW_HOST_IDLE_MS = 10 * 60_000;
/**
 * Because old entries go only at a sweep, a page can outlive the ten idle minutes by up to about
 * one more.
 */
const PREVIEW_HOST_SWEEP_MS = 60_000;

/** Keeps the web pages of recently shown sessions alive, just as the user left them. */
export function BrowserPreviewHosts() {
  const { desktopApi } = useHost();
  const shownProjectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const previews = usePageTabStore((state) => state.sessionPreviewByProject);
  const viewport = usePageTabStore((state) => state.previewBrowserViewport);
  const hostedIds = useHostedProjects(shownProjectId);
  if (!desktopApi) return null;
  return hostedIds.flatMap((projectId) => {
    const { tabs = [], activeTabId, open } = previews[projectId] ?? {};
    // Without a stored preview `open` is undefined, hence the strict comparison with true below.
    const isShown = open && projectId === shownProjectId;
    return tabs.map(
      (tab) =>
        tab.type === 'browser' &&
        tab.url && (
          <BrowserPreviewWebview
            key={tab.webviewId}
            projectId={projectId}
            tab={tab}
            visible={isShown === true && tab.id === activeTabId}
            viewport={viewport}
          />
        ),
    );
  });
}

/** The project on screen and those hidden only recently. */
function useHostedProjects(shownId: string | null): string[] {
  /** When each project was hidden; null for the one on screen. */
  const [hosted, setHosted] = useState<ReadonlyMap<string, number | null>>(new Map());
  useEffect(() => {
    if (!shownId) return;
    setHosted((before) => new Map(before).set(shownId, null));
    // Going from A to B, this cleanup dates A before the effect sets B to null, so at most one
    // project is exempt from the sweep.
    return () => setHosted((before) => new Map(before).set(shownId, Date.now()));
  }, [shownId]);

  useEffect(() => {
    const isRecent = ([, hiddenSince]: [string, number | null]) =>
      hiddenSince === null || Date.now() - hiddenSince < PREVIEW_HOST_IDLE_MS;
    const sweep = () =>
      setHosted((before) => {
        const kept = [...before].filter(isRecent);
        // Handing back the same map tells React that nothing changed, which spares a render every
        // minute.
        return kept.length === before.size ? before : new Map(kept);
      });
    const timer = setInterval(sweep, PREVIEW_HOST_SWEEP_MS);
    return () => clearInterval(timer);
  }, []);
  return [...hosted.keys()];
}
