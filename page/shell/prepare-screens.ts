import { isWebMode } from '#page/foundation/host.tsx';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { loadHomePage } from '#page/home/index.ts';
import { loadWorkspacePage } from '#page/workspace/index.ts';

/** Loads the code of the first screen before it is rendered. If that fails, the screen itself will report it. */
export function prepareScreens(): void {
  // In the window the route stands in the fragment.
  const path = isWebMode() ? location.pathname : location.hash.slice(1).replace(/\?.*/, '');
  const load = isHomeOrSettingsPath(path) ? loadHomePage : loadWorkspacePage;
  load().catch(() => {});
}
