import { type ComponentType, lazy, Suspense } from 'react';

export interface SourceCodeViewerProps {
  value: string;
  /** Its extension determines the language. */
  path: string;
  appearance: 'light' | 'dark';
  ariaLabel?: string;
}

type LoadViewer = () => Promise<{ default: ComponentType<SourceCodeViewerProps> }>;

let loadViewer: LoadViewer = () => Promise.reject(new Error('No code viewer is registered'));

/** The viewer belongs to a feature, which the kit can't import, so the feature registers it. */
export function registerSourceCodeViewer(load: LoadViewer): void {
  loadViewer = load;
}

const SourceCodeViewer = lazy(() => loadViewer());

/** Loads the code editor only when source code is first shown. */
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
