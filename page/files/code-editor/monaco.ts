import { editor, languages } from 'monaco-editor/editor/editor.api.js';
import EditorWorker from 'monaco-editor/editor/editor.worker.js?worker';
import 'monaco-editor/features/clipboard/register.js';
import 'monaco-editor/features/codeEditor/register.js';
import 'monaco-editor/features/diffEditor/register.js';
import 'monaco-editor/features/find/register.js';
import 'monaco-editor/features/unicodeHighlighter/register.js';
import 'monaco-editor/basic-languages/monaco.contribution.js';
import { CODE_THEMES } from './code-themes.ts';

// Nothing that needs a language server is loaded: code is only read here.
globalThis.MonacoEnvironment = { getWorker: () => new EditorWorker() };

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
