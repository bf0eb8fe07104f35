/*
 * Ties a Monaco editor that shows one side of a change to the comments on it. A drag in the margin
 * or a selection in the text becomes a ReviewSelection of whole lines, which goes to the
 * listeners. In the other direction, stored comments become decorations, and a stored selection
 * can be selected again and scrolled to. The functions that followSelection and markComments
 * return undo what these have attached to the editor.
 */
import type { IRange } from 'monaco-editor/editor/editor.api.js';
import { editor } from 'monaco-editor/editor/editor.api.js';
import type { ReviewComment, ReviewSelection } from '#page/foundation/tabs/preview-tabs.ts';
import { withoutMarks } from './line-endings.ts';
import { selectedLines } from './selected-lines.ts';
import type { SourcePane } from './source-panes.ts';

interface Listeners {
  addLabel: string;
  onSelectionChange: (selection: ReviewSelection) => void;
  /** The user has picked lines to comment on. */
  onCommentRequest: (selection: ReviewSelection) => void;
}

/** Lets the user pick lines in the margin, and reports what is selected in the text. */
export function followSelection(pane: SourcePane, listeners: Listeners): () => void {
  const { editor: view } = pane;
  const addMarker = view.createDecorationsCollection();
  let picking: { from: number; to: number } | null = null;

  function pickTo(line: number): ReviewSelection | null {
    if (!picking) return null;
    picking.to = line;
    const { from } = picking;
    return selectLines(pane, Math.min(from, line), Math.max(from, line));
  }
  function markLine(line: number): void {
    const options = {
      linesDecorationsClassName: 'review-add-comment',
      linesDecorationsTooltip: listeners.addLabel,
    };
    // The collection holds one decoration at most, since set replaces the one on the line before.
    addMarker.set([{ range: linesRange(line, line), options }]);
  }

  const subscriptions = [
    view.onMouseDown(({ target, event }) => {
      const line = target.position?.lineNumber;
      const isGutter = target.type === editor.MouseTargetType.GUTTER_LINE_DECORATIONS;
      // Other presses are left to the editor, which places the cursor or selects text as usual.
      if (!isGutter || !line || !event.leftButton) return;
      event.preventDefault();
      event.stopPropagation();
      picking = { from: line, to: line };
      pickTo(line);
    }),
    view.onMouseMove(({ target }) => {
      const line = target.position?.lineNumber;
      // Where the pointer has no line, the marker goes but the pick stays, so moving back over the
      // text continues it.
      if (!line) return addMarker.clear();
      markLine(line);
      pickTo(line);
    }),
    view.onMouseLeave(() => addMarker.clear()),
    view.onMouseUp(({ target }) => {
      // A release where there is no line ends the pick at the last line it reached.
      const selection = picking && pickTo(target.position?.lineNumber ?? picking.to);
      picking = null;
      if (!selection) return;
      // The user comes back here after writing.
      view.focus();
      listeners.onCommentRequest(selection);
    }),
    view.onDidChangeCursorSelection(({ selection }) => {
      // Lines picked in the margin are reported here as well, because pickTo sets the editor's
      // selection.
      const { startLine, endLine } = selectedLines(selection);
      listeners.onSelectionChange(anchorOf(pane, startLine, endLine));
    }),
  ];
  // If the button is released over the editor, the editor's own listener runs first.
  const dropPick = () => {
    picking = null;
  };
  // Covers a release elsewhere in the window. A pick left open would go on growing with the next
  // move over the text.
  window.addEventListener('mouseup', dropPick);
  return () => {
    window.removeEventListener('mouseup', dropPick);
    for (const subscription of subscriptions) subscription.dispose();
    addMarker.clear();
  };
}

/** Marks the commented lines. Returns a function that removes the marks. */
export function markComments({ side, editor: view }: SourcePane, comments: ReviewComment[]) {
  const lineCount = view.getModel()?.getLineCount() ?? 1;
  const marks = comments.flatMap(({ selection, body }) => {
    // Comments on the other side, or on no lines at all, get no marks in this editor.
    if (selection?.side !== side) return [];
    const { startLine, endLine } = clampLines(selection, lineCount);
    return [
      {
        range: linesRange(startLine, endLine),
        options: {
          isWholeLine: true,
          className: 'review-commented-line',
          linesDecorationsClassName: 'review-bar review-bar-comment',
        },
      },
      {
        range: linesRange(startLine, startLine),
        options: {
          glyphMarginClassName: 'review-thread',
          glyphMarginHoverMessage: { value: asPlainMarkdown(body) },
        },
      },
    ];
  });
  const collection = view.createDecorationsCollection(marks);
  return () => collection.clear();
}

export function revealSelection(pane: SourcePane, { startLine, endLine }: ReviewSelection): void {
  const lineCount = pane.editor.getModel()?.getLineCount();
  if (!lineCount) return;
  const lines = clampLines({ startLine, endLine }, lineCount);
  selectLines(pane, lines.startLine, lines.endLine);
  pane.editor.revealLinesInCenter(lines.startLine, lines.endLine);
  pane.editor.focus();
}

/** The text may have become shorter since. */
function clampLines(
  { startLine, endLine }: Pick<ReviewSelection, 'startLine' | 'endLine'>,
  lineCount: number,
) {
  // In a text of 30 lines, a selection of 40 to 45 becomes 30 to 30.
  const start = Math.min(Math.max(startLine, 1), lineCount);
  return { startLine: start, endLine: Math.min(Math.max(endLine, start), lineCount) };
}

function selectLines(pane: SourcePane, startLine: number, endLine: number): ReviewSelection {
  // linesRange ends at column 1, which would leave out the text of the last line.
  const endColumn = pane.editor.getModel()?.getLineMaxColumn(endLine) ?? 1;
  pane.editor.setSelection({ ...linesRange(startLine, endLine), endColumn });
  return anchorOf(pane, startLine, endLine);
}

function anchorOf({ side, editor: view }: SourcePane, startLine: number, endLine: number) {
  const model = view.getModel();
  const endColumn = model?.getLineMaxColumn(endLine) ?? 1;
  const text = model?.getValueInRange({ ...linesRange(startLine, endLine), endColumn }) ?? '';
  // Marks that stand for carriage returns at line ends are for display and don't belong in the
  // quoted text.
  return { side, startLine, endLine, text: withoutMarks(text) };
}

function linesRange(startLineNumber: number, endLineNumber: number): IRange {
  return { startLineNumber, startColumn: 1, endLineNumber, endColumn: 1 };
}

function asPlainMarkdown(text: string): string {
  // Backslashes make Markdown show `*a*` as typed, and two spaces before a line break keep it a
  // break.
  return text.replace(/[\\`*_{}[\]()#+\-.!|<>~&]/g, '\\$&').replaceAll('\n', '  \n');
}
