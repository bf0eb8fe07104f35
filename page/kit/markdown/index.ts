export { useDocumentTheme } from './document-theme.ts';
export { DocumentWidthContainer } from './document-width-container.tsx';
export {
  LazySourceCodeViewer,
  type SourceCodeViewerProps,
} from './lazy-source-code-viewer.tsx';
export { MarkDown } from './markdown.tsx';
export { useTextInPieces } from './text-in-pieces.ts';
