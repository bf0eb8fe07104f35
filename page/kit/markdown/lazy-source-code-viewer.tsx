import { type ComponentType, lazy, Suspense } from 'react';

export interface SourceCodeViewerProps {
  value: string;
  /** Its name tells the language. */
  path: string;
  appearance: 'light' | 'dark';
  ariaLabel?: string;
}

type LoadViewer = () => Promise<{ default: ComponentType<SourceCodeViewerProps> }>;

let loadViewer: LoadViewer = () => Promise.reject(new Error('No code viewer is registered'));

/** The viewer belongs to the screens, which the kit doesn't know. They register it as they start. */
export function registerSourceCodeViewer(load: LoadViewer): void {
  loadViewer = load;
}

const SourceCodeViewer = lazy(() => loadViewer());

/** Keeps the code editor out of the page until a source is first shown. */
export function LazySourceCodeViewer(props: SourceCodeViewerProps) {
  return (
    <Suspense
      fallback={
        <div
          data-testid="source-code-viewer-loading"
          className="size-full min-h-48 animate-pulse bg-ds-neutral-subtle-default motion-reduce:animate-none"
        />
      }
    >
      <SourceCodeViewer {...props} />
    </Suspense>
  );
}
