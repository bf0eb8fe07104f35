export type { MarkdownProfile } from './code-block.ts';
export { useDocumentTheme } from './document-theme.ts';
export { DocumentWidthContainer } from './document-width-container.tsx';
export {
  LazySourceCodeViewer,
  registerSourceCodeViewer,
  type SourceCodeViewerProps,
} from './lazy-source-code-viewer.tsx';
export { MarkDown, type MarkDownProps } from './markdown.tsx';
export { isWholeHtmlDocument } from './whole-html.ts';
