import { editor } from 'monaco-editor/editor/editor.api.js';
import 'monaco-editor/features/hover/register.js';
import type { ReviewSelection } from '#page/foundation/tabs/preview-tabs.ts';
import { codeLanguageForPath } from '../code-editor/code-language.ts';
import { READONLY_CODE_VIEWER_OPTIONS } from '../code-editor/code-presentation.ts';
import { languages } from '../code-editor/monaco.ts';
import type { ReviewSides } from './review-file.ts';

export type Side = ReviewSelection['side'];

/** An editor that shows one side of a file. */
export interface SourcePane {
  side: Side;
  editor: editor.ICodeEditor;
}

export interface SourceLayout {
  viewMode: 'inline' | 'split';
  wordWrap: boolean;
}

export interface SourceView {
  panes: SourcePane[];
  goToDiff(direction: 'next' | 'previous'): void;
  setLayout(layout: SourceLayout): void;
  dispose(): void;
}

export interface Source {
  path: string;
  sides: ReviewSides;
  labels: Record<Side, string>;
}

/** Room for the marks beside the lines, which can be pressed. */
const GUTTER = { glyphMargin: true, lineDecorationsWidth: 22 };
const LINES_AROUND_CHANGES = 3;
/** Hiding fewer isn't worth it: the bar in their place is as high as a line, and slower to draw. */
const FEWEST_HIDDEN_LINES = 6;
/** Narrower panes than these can't be read side by side. */
const SPLIT_MIN_WIDTH = 600;

/** Shows what has changed between both sides. */
export function openDiff(container: HTMLElement, { path, sides, labels }: Source): SourceView {
  const language = codeLanguageForPath(path, languages.getLanguages());
  const original = editor.createModel(sides.original, language);
  const modified = editor.createModel(sides.modified, language);
  const names = { originalAriaLabel: labels.original, modifiedAriaLabel: labels.modified };
  const diff = editor.createDiffEditor(container, {
    ...READONLY_CODE_VIEWER_OPTIONS,
    ...GUTTER,
    originalEditable: false,
    renderOverviewRuler: false,
    renderMarginRevertIcon: false,
    renderGutterMenu: false,
    useInlineViewWhenSpaceIsLimited: true,
    renderSideBySideInlineBreakpoint: SPLIT_MIN_WIDTH,
    hideUnchangedRegions: {
      enabled: true,
      contextLineCount: LINES_AROUND_CHANGES,
      minimumLineCount: FEWEST_HIDDEN_LINES,
    },
    diffAlgorithm: 'advanced',
    // Changed spaces are changes too.
    ignoreTrimWhitespace: false,
    ...names,
  });
  diff.setModel({ original, modified });
  return {
    panes: [
      { side: 'original', editor: diff.getOriginalEditor() },
      { side: 'modified', editor: diff.getModifiedEditor() },
    ],
    goToDiff(direction) {
      diff.goToDiff(direction);
      diff.getModifiedEditor().focus();
    },
    setLayout({ viewMode, wordWrap }) {
      const wrap = wordWrap ? 'on' : 'off';
      diff.updateOptions({
        // Each change of the options would take the names away.
        ...names,
        renderSideBySide: viewMode === 'split',
        wordWrap: wrap,
        diffWordWrap: wrap,
      });
    },
    dispose() {
      diff.dispose();
      original.dispose();
      modified.dispose();
    },
  };
}

/** Shows the only side that there is, marked as a whole when it is new or gone. */
export function openSide(
  container: HTMLElement,
  { path, sides, labels }: Source,
  side: Side,
  isMarked: boolean,
): SourceView {
  const language = codeLanguageForPath(path, languages.getLanguages());
  const model = editor.createModel(sides[side], language);
  const view = editor.create(container, {
    ...READONLY_CODE_VIEWER_OPTIONS,
    ...GUTTER,
    occurrencesHighlight: 'off',
    selectionHighlight: false,
    ariaLabel: labels[side],
    model,
  });
  if (isMarked) {
    const change = side === 'modified' ? 'insert' : 'delete';
    const lastLine = model.getLineCount();
    // What follows the last line break is no line.
    const endLineNumber = model.getLineLength(lastLine) > 0 ? lastLine : lastLine - 1;
    view.createDecorationsCollection([
      {
        range: { startLineNumber: 1, startColumn: 1, endLineNumber, endColumn: 1 },
        options: {
          isWholeLine: true,
          className: `line-${change}`,
          linesDecorationsClassName: `review-bar review-bar-${change}`,
        },
      },
    ]);
  }
  return {
    panes: [{ side, editor: view }],
    goToDiff(direction) {
      const lineNumber = direction === 'next' ? 1 : model.getLineCount();
      view.setPosition({ lineNumber, column: 1 });
      view.revealLineInCenter(lineNumber);
      view.focus();
    },
    setLayout({ wordWrap }) {
      view.updateOptions({ wordWrap: wordWrap ? 'on' : 'off' });
    },
    dispose() {
      view.dispose();
      model.dispose();
    },
  };
}
