import { languageOfTexts } from '#page/foundation/texts/translation.ts';

/** The editor brings no Arabic texts. */
const TABLES: Partial<Record<string, () => Promise<unknown>>> = {
  'zh-Hans': () => import('monaco-editor/nls/lang/zh-cn.js'),
  'zh-Hant': () => import('monaco-editor/nls/lang/zh-tw.js'),
  de: () => import('monaco-editor/nls/lang/de.js'),
  es: () => import('monaco-editor/nls/lang/es.js'),
  fr: () => import('monaco-editor/nls/lang/fr.js'),
  it: () => import('monaco-editor/nls/lang/it.js'),
  ja: () => import('monaco-editor/nls/lang/ja.js'),
  ko: () => import('monaco-editor/nls/lang/ko.js'),
  ru: () => import('monaco-editor/nls/lang/ru.js'),
};

/** Loads code that contains the editor, which reads its texts only once, while it is loaded. */
export async function withEditorTexts<Code>(load: () => Promise<Code>): Promise<Code> {
  await TABLES[languageOfTexts()]?.().catch(console.warn);
  return load();
}
