import type { ComponentType } from 'react';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadSpaceMemory, measureMemoryLeft } from '#page/memory/index.ts';

interface LaterPanes {
  /** In tokens. */
  measureMemoryLeft: ((userId: number) => Promise<number>) | null;
  /** Whether the workspace can show automations. */
  hasAutomations: boolean;
  SpaceMemory: ComponentType<{ spaceId: string }> | null;
  /** A Space's own settings. */
  SpaceProfile: ComponentType<{ spaceId: string }> | null;
}

/**
 * What other features bring to the home page. Nothing leads to what is null here, and figures show a dash:
 * whoever builds one adds it.
 */
export const laterPanes: LaterPanes = {
  measureMemoryLeft,
  hasAutomations: false,
  SpaceMemory: shownWhenLoaded(loadSpaceMemory),
  SpaceProfile: null,
};
