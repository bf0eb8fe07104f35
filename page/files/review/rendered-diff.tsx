/*
 * Picks the rendered view for a changed file by its kind: pictures and JSON have components of
 * their own, while Markdown and HTML are shown as two panes. HTML is sanitized first and then put
 * into a sandboxed frame with a strict content policy.
 */
import createSanitizer from 'dompurify';
import { use, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { joinPath } from '#page/foundation/file-names.ts';
import { MarkDown } from '#page/kit/markdown/index.ts';
import { MarkdownContext } from '#page/kit/markdown/surroundings.ts';
import { fencedDocument } from '../html-report/fenced-frame.ts';
import { withHeaderAsCode } from '../markdown-header.ts';
import { ImageDiff } from './image-diff.tsx';
import { JsonDiffTable } from './json-diff-table.tsx';
import { BeforeAfterPanes, FileNotPresentNotice, PreviewSkeleton } from './panes.tsx';
import type { ReviewFile, ReviewPreviewKind, ReviewSides } from './review-file.ts';

interface Props {
  file: ReviewFile;
  kind: ReviewPreviewKind;
  /** Undefined while they are loaded; pictures may have none. */
  sides: ReviewSides | null | undefined;
}

/** Both sides as a reader of the file would see them. */
export function RenderedDiff({ file, kind, sides }: Props) {
  // Null is a final answer for pictures, so they wait only while sides is undefined. The other
  // kinds need texts and show the skeleton for both.
  if (kind === 'image' && sides !== undefined) return <ImageDiff file={file} sides={sides} />;
  if (!sides) return <PreviewSkeleton />;
  if (kind === 'json') return <JsonDiffTable {...sides} />;
  const Side = kind === 'markdown' ? MarkdownDiffSide : SandboxedHtmlPreview;
  // The key makes React build a side anew for another file instead of reusing the frame or the
  // Markdown view.
  const show = (content: string) =>
    content ? (
      <Side key={file.path} content={content} path={file.path} />
    ) : (
      <FileNotPresentNotice />
    );
  return <BeforeAfterPanes before={show(sides.original)} after={show(sides.modified)} />;
}

interface SideProps {
  content: string;
  /** Within the session's folder. */
  path: string;
}

function MarkdownDiffSide({ content, path }: SideProps) {
  const { t } = useTranslation();
  const { folder } = use(MarkdownContext);
  // The folder with its slash: `docs/guide/a.md` gives `docs/guide/`, and `a.md` gives an empty
  // string, as lastIndexOf returns -1.
  const place = path.slice(0, path.lastIndexOf('/') + 1);
  return (
    <div className="px-4 pb-4">
      <MarkDown
        content={withHeaderAsCode(content)}
        enableTypewriter={false}
        profile="document"
        contentBasePath={folder && joinPath(folder, place)}
      />
      <span className="sr-only">{t('layout.review-rendered-markdown')}</span>
    </div>
  );
}

/**
 * Images and fonts can come only from data: URLs and styles only from the document itself, so
 * pages that rely on linked files look plainer here.
 */
const HTML_POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'";

/** Runs and loads nothing, and can't be left by its links. */
function SandboxedHtmlPreview({ content }: SideProps) {
  const { t } = useTranslation();
  const frame = useMemo(() => {
    // By default DOMPurify returns just the content of the body. WHOLE_DOCUMENT keeps the head as
    // well, and with it the page's style elements.
    const html = createSanitizer(window).sanitize(content, {
      WHOLE_DOCUMENT: true,
      ADD_TAGS: ['style'],
    });
    // The doctype goes in front of the sanitized markup to ask for standards mode.
    return fencedDocument(`<!doctype html>${html}`, { sandbox: '', policy: HTML_POLICY });
  }, [content]);
  return (
    <iframe
      title={t('layout.review-html-preview')}
      sandbox=""
      srcDoc={frame}
      className="min-h-105 w-full flex-1 border-0 bg-white"
    />
  );
}
