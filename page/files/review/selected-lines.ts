import type { IRange } from 'monaco-editor/editor/editor.api.js';

/** Whole lines. One that a selection only just reaches doesn't belong to it. */
export function selectedLines({ startLineNumber, endLineNumber, endColumn }: IRange) {
  const endsBefore = endLineNumber > startLineNumber && endColumn === 1;
  return { startLine: startLineNumber, endLine: endsBefore ? endLineNumber - 1 : endLineNumber };
}
