/*
 * Shows one changed file under a header with its status, path, line totals and the caller's
 * actions. The two texts are loaded here and passed down, both to count lines and to show the
 * difference. Files that can be rendered get a choice between source and preview, remembered
 * together with the file's id. Whenever the texts or the view change, the caller is told that its
 * selection no longer holds. A problem or failed loading takes the place of either view.
 */
import { Info } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { countLineChanges, type LineCounts } from '#api/line-counts.ts';
import type { ReviewSelection } from '#page/foundation/tabs/preview-tabs.ts';
import { formatFileSize } from '#page/foundation/texts/formats.ts';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { ToggleGroup, ToggleGroupItem } from '#page/kit/components/toggle-group.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { withEditorTexts } from '../code-editor/editor-texts.ts';
import { LineTotals } from './line-totals.tsx';
import { PreviewSkeleton } from './panes.tsx';
import { RenderedDiff } from './rendered-diff.tsx';
import { getReviewPreviewKind, type ReviewFile, type ReviewPreviewKind } from './review-file.ts';
import type { SourceDiffProps } from './source-diff.tsx';
import { StatusLetter } from './status-letter.tsx';
import { type LoadedSides, useSides } from './use-sides.ts';

/**
 * The import runs when this function is called. Together with the type-only import of the props
 * above, that keeps the source view out of what this card loads at first.
 */
export const loadSourceDiff = () => withEditorTexts(() => import('./source-diff.tsx'));
const SourceDiff = shownWhenLoaded(loadSourceDiff, <PreviewSkeleton />);

/**
 * The card loads the sides itself, so callers can't pass them. The selection callback is declared
 * anew because here it must accept null, too.
 */
interface Props extends Omit<SourceDiffProps, 'sides' | 'onSelectionChange'> {
  headerActions: ReactNode;
  /** Called with null when nothing can be selected any more. */
  onSelectionChange: (selection: ReviewSelection | null) => void;
}

type View = 'source' | 'preview';

/** What a run has changed in one file. */
export function DiffFileCard({ headerActions, ...source }: Props) {
  const { t } = useTranslation();
  const { file, onSelectionChange } = source;
  const kind = getReviewPreviewKind(file.path);
  // Kept with the file's id, as the card may stay mounted while the file changes. After "preview"
  // is chosen for one file, another one starts with its usual view. Going back to the first
  // restores the choice, unless one was made in between.
  const [chosen, setChosen] = useState<{ fileId: string; view: View }>();
  const usualView = kind === 'image' ? 'preview' : 'source';
  const view = chosen?.fileId === file.id ? chosen.view : usualView;
  const loaded = useSides(file);
  const counts = useLineCounts(file, loaded.sides);

  // Calls the latest callback without making it a dependency of the effect. Otherwise a caller
  // that passes a new function on each render would lose its selection each time.
  const forgetSelection = useEffectEvent(() => onSelectionChange(null));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text or view has no selection yet.
  useEffect(() => forgetSelection(), [loaded.sides, view]);

  return (
    <section aria-label={file.path} className="flex min-h-0 flex-1 flex-col">
      <RowHeader
        height="adaptive"
        // Where there is no room for both, the actions get a row of their own.
        className="@container flex-wrap py-1"
        title={
          <div className="flex min-w-0 grow basis-40 items-center gap-2">
            <StatusLetter status={file.status} />
            <FilePath path={file.path} />
            {counts && <LineTotals {...counts} />}
          </div>
        }
        titleAsChild
        actions={headerActions}
      >
        {kind && (
          <ViewChoice
            kind={kind}
            view={view}
            onChoose={(next) => setChosen({ fileId: file.id, view: next })}
          />
        )}
      </RowHeader>
      {file.beforeUnavailable && !loaded.error && !loaded.problem && (
        <p className="flex shrink-0 items-center gap-2 border-ds-hairline-subtle-default border-b px-3 py-2 text-ds-ink-muted-default text-ds-text-meta">
          <Info aria-hidden className="size-4 shrink-0" />
          {t('layout.review-before-unavailable')}
        </p>
      )}
      <div className="flex min-h-0 flex-1 flex-col">
        <Content loaded={loaded} source={source} kind={view === 'preview' ? kind : null} />
      </div>
    </section>
  );
}

interface ContentProps {
  loaded: LoadedSides;
  source: Omit<SourceDiffProps, 'sides'>;
  /** Null for the text itself. */
  kind: ReviewPreviewKind | null;
}

function Content({ loaded, source, kind }: ContentProps) {
  const { file } = source;
  const { sides } = loaded;
  // The order matters. Problems come first, since there may be no sides to wait for. A rendered
  // view is next and accepts missing sides; below the check for them, a picture that has no texts
  // would remain a skeleton. The keys make another file start with fresh state.
  if (loaded.problem || loaded.error) return <Problem file={file} {...loaded} />;
  if (kind) return <RenderedDiff key={file.id} file={file} kind={kind} sides={sides} />;
  if (!sides) return <PreviewSkeleton />;
  return <SourceDiff key={file.id} {...source} sides={sides} />;
}

/** Only counts the lines if they haven't been counted before. */
function useLineCounts(file: ReviewFile, sides: LoadedSides['sides']): LineCounts | null {
  const { lineCounts, beforeUnavailable } = file;
  return useMemo(() => {
    // Counts that come with the file win, even where the earlier text is unavailable. Without
    // them, both texts are needed: a missing earlier one would make the totals wrong, so none are
    // shown.
    if (lineCounts) return lineCounts;
    return sides && !beforeUnavailable ? countLineChanges(sides.original, sides.modified) : null;
  }, [lineCounts, beforeUnavailable, sides]);
}

function FilePath({ path }: { path: string }) {
  // For "docs/guide.md" this is 5, which gives "docs/" and "guide.md". Without a slash, -1 + 1 is
  // 0 and the whole path is the name. The folder part shrinks far more readily, so the name stays
  // legible longest.
  const nameStart = path.lastIndexOf('/') + 1;
  return (
    <span dir="ltr" title={path} className="flex min-w-0 text-ds-text-base">
      <span className="min-w-0 shrink-[20] truncate text-ds-ink-muted-default">
        {path.slice(0, nameStart)}
      </span>
      <span className="min-w-8 truncate font-semibold text-ds-ink-default-default">
        {path.slice(nameStart)}
      </span>
    </span>
  );
}

interface ViewChoiceProps {
  kind: ReviewPreviewKind;
  view: View;
  onChoose: (view: View) => void;
}

/**
 * A picture has no source view to offer, so its group holds the preview alone.
 */
function ViewChoice({ kind, view, onChoose }: ViewChoiceProps) {
  const { t } = useTranslation();
  return (
    <ToggleGroup
      type="single"
      value={view}
      aria-label={t('layout.review-content-view')}
      // Pressing the chosen one again would leave none.
      onValueChange={(chosen) => chosen && onChoose(chosen as View)}
    >
      {kind !== 'image' && (
        <ToggleGroupItem value="source">{t('layout.review-source-view')}</ToggleGroupItem>
      )}
      <ToggleGroupItem value="preview">{t('layout.review-preview-view')}</ToggleGroupItem>
    </ToggleGroup>
  );
}

/**
 * Looked up by the problem's name, so a new kind of problem needs an entry here.
 */
const PROBLEM_TEXTS = {
  binary: 'layout.review-binary-file',
  too_large: 'layout.review-file-too-large',
  preview_too_large: 'folder.preview-too-large',
  no_before_content: 'layout.review-no-before-content',
  copy_gone: 'layout.review-copy-gone',
} as const;

function Problem({ file, problem, error }: LoadedSides & { file: ReviewFile }) {
  const { t } = useTranslation();
  const { beforeSize, afterSize } = file;
  // One known size is enough to show both places. A mere loading error has no `problem` and shows
  // no sizes.
  const hasSizes =
    problem && problem !== 'no_before_content' && (beforeSize !== null || afterSize !== null);
  return (
    <div className="m-auto flex max-w-full flex-col items-center gap-2 p-6 text-center text-ds-ink-muted-default text-ds-text-base">
      <Info aria-hidden className="size-5" />
      <p className="wrap-anywhere">
        {problem
          ? t(PROBLEM_TEXTS[problem])
          : t('layout.review-file-load-failed', { message: error })}
      </p>
      {hasSizes && (
        <p className="text-ds-text-meta">
          {t('layout.review-before-size', { size: formatFileSize(beforeSize, '—') })}
          {' → '}
          {t('layout.review-after-size', { size: formatFileSize(afterSize, '—') })}
        </p>
      )}
    </div>
  );
}
