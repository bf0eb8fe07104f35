import { LoaderCircle, TriangleAlert } from 'lucide-react';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { SURFACES } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { noteShownReport } from '#page/foundation/tabs/lost-report.ts';
import { Button } from '#page/kit/components/button.tsx';
import { isKeyboardInUse } from '#page/kit/keyboard-in-use.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { UnshowableNotice } from '../viewers/unshowable-notice.tsx';
import { fencedDocument, servedFence } from './fenced-frame.ts';
import { collectExternalOrigins } from './outside-origins.ts';
import { hasForbiddenContent } from './prepare-report.ts';
import { buildPreviewCsp, HTML_PREVIEW_SANDBOX } from './preview-policy.ts';
import { usePreparedReport } from './use-prepared-report.ts';
import { useZoom, ZoomControls } from './zoom.tsx';

/** Runs an HTML file in a frame that reaches neither the application nor the network. */
export function HtmlRenderer({ file }: { file: LoadedFile }) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  const { content = '', path } = file;
  const origins = useMemo(() => collectExternalOrigins(content), [content]);
  const isForbidden = useMemo(() => hasForbiddenContent(content), [content]);
  /** The path of the file that may load content from outside. */
  const [consentedPath, setConsentedPath] = useState<string | null>(null);
  const hasConsent = consentedPath === path;
  const mustAsk = origins.length > 0 && !hasConsent;
  const prepared = usePreparedReport(file, { hasConsent, isShown: !isForbidden && !mustAsk });
  const zoom = useZoom();
  // Whoever opens a report wants to read it. A changed one has the keyboard only if the last one had it.
  const hasKeyboard = useRef(true);
  const noteKeyboard = useCallback(
    (frame: HTMLIFrameElement) => () => {
      hasKeyboard.current = document.activeElement === frame;
    },
    [],
  );
  const isRunning = prepared?.of.path === path;
  useEffect(() => (isRunning ? noteShownReport(path) : undefined), [isRunning, path]);

  if (isForbidden) return <UnshowableNotice />;
  if (mustAsk) {
    return (
      <PaneNotice icon={TriangleAlert} title={t('folder.html-external-content-title')}>
        <p className="max-w-md">{t('folder.html-external-content-description')}</p>
        <div className="flex max-w-full flex-wrap justify-center gap-1">
          {origins.map((origin) => (
            <code
              key={origin}
              className="wrap-anywhere rounded-[6px] bg-ds-neutral-muted-default px-2 py-1 text-ds-text-meta"
            >
              {origin}
            </code>
          ))}
        </div>
        <Button size="sm" className="mt-2" onClick={() => setConsentedPath(path)}>
          {t('folder.load-external-content')}
        </Button>
      </PaneNotice>
    );
  }
  if (!isRunning) {
    return <PaneNotice icon={LoaderCircle} isSpinning role="status" />;
  }
  const allowed = hasConsent ? origins : [];
  const policy = buildPreviewCsp(allowed);
  const fenced = fencedDocument(prepared.html, {
    sandbox: HTML_PREVIEW_SANDBOX,
    policy,
    waitsForHost: desktopApi !== undefined,
  });
  return (
    <>
      <ZoomControls {...zoom} />
      <div ref={zoom.pane} className="min-h-0 flex-1 overflow-hidden bg-white">
        <div
          className="origin-top-left rtl:origin-top-right"
          style={{
            scale: zoom.percent / 100,
            width: `${10_000 / zoom.percent}%`,
            height: `${10_000 / zoom.percent}%`,
          }}
        >
          <iframe
            key={`${prepared.changes} ${fenced}`}
            ref={noteKeyboard}
            title={file.name}
            sandbox={HTML_PREVIEW_SANDBOX}
            // Without the host, the browser itself prepares connections for the report.
            {...(desktopApi ? { srcDoc: fenced } : { src: servedFence(allowed) })}
            onLoad={({ currentTarget: frame }) => {
              if (!desktopApi) frame.contentWindow?.postMessage(fenced, '*');
              if (hasKeyboard.current) focusFrame(frame);
            }}
            className="size-full border-0 bg-white"
          />
        </div>
      </div>
    </>
  );
}

/** Lets the keys scroll the report, unless the user writes, reads or has opened something elsewhere. */
function focusFrame(frame: HTMLIFrameElement): void {
  const fence = frame.contentWindow;
  // The report itself is in a second frame, which may come a little later.
  if (fence?.length === 0) {
    setTimeout(() => focusFrame(frame), 50);
    return;
  }
  // What is selected behind a dialog isn't being read.
  const isReading = !frame.closest(SURFACES) && getSelection()?.isCollapsed === false;
  if (!isReading && !isKeyboardInUse(frame)) fence?.[0]?.focus();
}
