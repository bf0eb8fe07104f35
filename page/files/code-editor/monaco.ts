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

// Nothing that needs a language server is loaded: code is only read here.
// The first text waits for the editor's worker, so it starts now.
let nextWorker: Worker | undefined = new EditorWorker();
globalThis.MonacoEnvironment = {
  getWorker() {
    const worker = nextWorker ?? new EditorWorker();
    nextWorker = undefined;
    return worker;
  },
};
// It would end with the last text, and keep the next one waiting again.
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
