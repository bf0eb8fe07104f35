/*
 * Shows the changed text of a file in Monaco and reports selections and comment requests from its
 * panes. One effect builds the editors for the given sides and puts the resulting view in state;
 * the effects for layout and comment marks then work on that view. The parent moves through the
 * changes with the ref, which passes its calls on to the same view.
 */
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { READONLY_CODE_CLASS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import type { ReviewComment, ReviewSelection } from '#page/foundation/tabs/preview-tabs.ts';
import { codeViewerThemeId } from '../code-editor/code-presentation.ts';
import { editor } from '../code-editor/monaco.ts';
import { withVisibleLineEndings } from './line-endings.ts';
import { followSelection, markComments, revealSelection } from './pane-comments.ts';
import './review.css';
import type { ReviewFile, ReviewSides } from './review-file.ts';
import { openDiff, openSide, type SourceLayout, type SourceView } from './source-panes.ts';

export interface SourceDiffHandle {
  goToDiff: SourceView['goToDiff'];
  revealSelection(selection: ReviewSelection): void;
}

export interface SourceDiffProps extends SourceLayout {
  ref: Ref<SourceDiffHandle>;
  file: ReviewFile;
  sides: ReviewSides;
  appearance: 'light' | 'dark';
  comments: ReviewComment[];
  onSelectionChange: (selection: ReviewSelection) => void;
  onCommentRequest: (selection: ReviewSelection) => void;
}

/** The changes of a file's text, in the code editor. */
export default function SourceDiff({
  ref,
  file,
  sides,
  appearance,
  viewMode,
  wordWrap,
  comments,
  ...listeners
}: SourceDiffProps) {
  const { t } = useTranslation();
  const container = useRef<HTMLDivElement>(null);
  const [view, setView] = useState<SourceView | null>(null);
  // Effect events call the newest callbacks, so a parent that passes new functions on each render
  // doesn't cause the editors to be built again.
  const selectionChanged = useEffectEvent(listeners.onSelectionChange);
  const commentRequested = useEffectEvent(listeners.onCommentRequest);

  const { path, beforeUnavailable } = file;
  const onlySide = findOnlySide(sides, beforeUnavailable);
  const open = useEffectEvent((element: HTMLElement) => {
    const labels = {
      original: t('common.label-value', { label: t('layout.review-before'), value: path }),
      modified: t('common.label-value', { label: t('layout.review-after'), value: path }),
    };
    const source = { path, sides: withVisibleLineEndings(sides), labels };
    // Without the earlier text the single pane stays unmarked, since its lines can't be said to be
    // new.
    return onlySide
      ? openSide(element, source, onlySide, !beforeUnavailable)
      : openDiff(element, source);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other texts need other editors.
  useEffect(() => {
    if (!container.current) return;
    const opened = open(container.current);
    const stops = opened.panes.map((pane) =>
      followSelection(pane, {
        addLabel: t('layout.review-add-comment'),
        onSelectionChange: (selection) => selectionChanged(selection),
        onCommentRequest: (selection) => commentRequested(selection),
      }),
    );
    // Setting the view renders again, and the effects below then give the new editors their layout
    // and comment marks.
    setView(opened);
    return () => {
      for (const stop of stops) stop();
      opened.dispose();
    };
  }, [sides]);
  // Monaco has one theme for all editors of the page, so this doesn't need the view.
  useEffect(() => editor.setTheme(codeViewerThemeId(appearance)), [appearance]);
  useEffect(() => view?.setLayout({ viewMode, wordWrap }), [view, viewMode, wordWrap]);
  useEffect(() => {
    const removals = view?.panes.map((pane) => markComments(pane, comments)) ?? [];
    return () => {
      for (const remove of removals) remove();
    };
  }, [view, comments]);

  // Without a dependency list the handle is renewed on each render and so reaches the current
  // view; before there is one, both calls do nothing.
  useImperativeHandle(ref, () => ({
    goToDiff: (direction) => view?.goToDiff(direction),
    revealSelection(selection) {
      // When just one side is open, a selection on the other finds no pane and is dropped.
      const pane = view?.panes.find(({ side }) => side === selection.side);
      if (pane) revealSelection(pane, selection);
    },
  }));
  return (
    <div ref={container} dir="ltr" className={`${READONLY_CODE_CLASS} min-h-0 w-full flex-1`} />
  );
}

/** The one to show when there is nothing to compare it with. */
function findOnlySide({ original, modified }: ReviewSides, beforeUnavailable = false) {
  // An empty original with the modified text "x" gives 'modified'; two empty texts give null and
  // so open a diff. A missing earlier text decides first, whatever the sides hold.
  if (beforeUnavailable || (!original && modified)) return 'modified';
  return original && !modified ? 'original' : null;
}
