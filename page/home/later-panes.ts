import type { ComponentType } from 'react';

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
  measureMemoryLeft: null,
  hasAutomations: false,
  SpaceMemory: null,
  SpaceProfile: null,
};
