import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/**
 * Like React's `lazy`, but the component appears as soon as it is there: `Suspense` keeps what it shows
 * in the meantime for at least 300 ms.
 */
export function shownWhenLoaded<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  meanwhile: ReactNode = null,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: it is made once, beside the imports.
  return function ShownWhenLoaded(props: Props) {
    const [Component, setComponent] = useState(() => loaded);
    useEffect(() => {
      if (loaded) return;
      load().then(
        (module) => {
          loaded = module.default;
          setComponent(() => loaded);
        },
        // For the nearest error boundary.
        (error) =>
          setComponent(() => {
            throw error;
          }),
      );
    }, []);
    return Component ? <Component {...props} /> : meanwhile;
  };
}
