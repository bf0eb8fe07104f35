/*
 * Holds the common settings of the Monaco editors that show code, and the choice of their theme.
 * The options serve as a base: the source code editor spreads them and then overrides a few, such
 * as readOnly and fontSize, so other changes here reach it as well.
 */
import type { editor } from 'monaco-editor/editor/editor.api.js';

const CODE_FONT_FAMILY =
  'ui-monospace, SFMono-Regular, SF Mono, Menlo, Consolas, Liberation Mono, monospace';

/** For every editor that shows code without letting the user change it. */
export const READONLY_CODE_VIEWER_OPTIONS = {
  readOnly: true,
  domReadOnly: true,
  automaticLayout: true,
  minimap: { enabled: false },
  overviewRulerLanes: 0,
  overviewRulerBorder: false,
  hideCursorInOverviewRuler: true,
  scrollBeyondLastLine: false,
  scrollbar: {
    verticalScrollbarSize: 10,
    horizontalScrollbarSize: 10,
    alwaysConsumeMouseWheel: false,
  },
  contextmenu: false,
  folding: false,
  fontFamily: CODE_FONT_FAMILY,
  fontSize: 13,
  lineHeight: 20,
  lineNumbersMinChars: 4,
  lineDecorationsWidth: 8,
  renderLineHighlight: 'none',
  // Otherwise the last line's number can hardly be read.
  renderFinalNewline: 'on',
  renderValidationDecorations: 'off',
  renderWhitespace: 'selection',
  unicodeHighlight: {
    invisibleCharacters: true,
    ambiguousCharacters: false,
    nonBasicASCII: false,
  },
  guides: { indentation: false },
  stickyScroll: { enabled: false },
  wordWrap: 'off',
  padding: { top: 8, bottom: 8 },
} satisfies editor.IStandaloneEditorConstructionOptions;

/**
 * Both ids must be among the themes that are defined when Monaco is set up, because the result
 * goes straight to setTheme.
 */
export function codeViewerThemeId(appearance: 'light' | 'dark') {
  return appearance === 'dark' ? 'quelix-github-dark' : 'quelix-github-light';
}
