import { editor, languages } from 'monaco-editor/editor/editor.api.js';
import EditorWorker from 'monaco-editor/editor/editor.worker.js?worker';
import 'monaco-editor/features/clipboard/register.js';
import 'monaco-editor/features/codeEditor/register.js';
import 'monaco-editor/features/codicon/register.js';
import 'monaco-editor/features/diffEditor/register.js';
import 'monaco-editor/features/find/register.js';
import 'monaco-editor/features/unicodeHighlighter/register.js';
import 'monaco-editor/basic-languages/monaco.contribution.js';
import './monaco.css';
import { CODE_THEMES } from './code-themes.ts';

// The features above need no language server, because nobody writes programs here.

// The first text waits for the editor's worker, so the worker starts now.
let nextWorker: Worker | undefined = new EditorWorker();
globalThis.MonacoEnvironment = {
  getWorker() {
    const worker = nextWorker ?? new EditorWorker();
    nextWorker = undefined;
    return worker;
  },
};
// The worker ends with the last open text, and the next one would have to wait again. This one stays open.
editor.createModel('', 'plaintext');

for (const [id, theme] of Object.entries(CODE_THEMES)) editor.defineTheme(id, theme);

languages.register({
  id: 'json',
  extensions: ['.json', '.jsonc', '.jsonl', '.map', '.webmanifest'],
  filenames: ['.babelrc', '.eslintrc'],
});
languages.setMonarchTokensProvider('json', {
  tokenizer: {
    root: [
      [/"(?:[^"\\]|\\.)*"(?=\s*:)/, 'type'],
      [/"(?:[^"\\]|\\.)*"?/, 'string'],
      [/-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/, 'number'],
      [/\b(?:true|false|null)\b/, 'keyword'],
      [/\/\/.*$/, 'comment'],
      [/[{}[\],:]/, 'delimiter'],
    ],
  },
});

export { editor, languages };
