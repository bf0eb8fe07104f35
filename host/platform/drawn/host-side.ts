import type { DrawnLayer, DrawnLayerHost } from './contract.ts';
import { findSaveTarget, listFolder, makeFolder } from './folders.ts';
import type { SurfaceCalls } from './surface-contract.ts';
import { LAYER_GLOBAL, type LayerRequest } from './wire.ts';

/** The world of the layer's script in one frame of the page. */
interface LayerWorld {
  /** The value of the expression; of a promise, what it resolves to. */
  evaluate(expression: string): Promise<unknown>;
}

/** Menus and keys do nothing in a frame before its first `setMenu`. */
export interface DrawnLayerLink extends DrawnLayer {
  /** Takes what the frame's script sends through its binding. */
  receive(payload: string): void;
  callSurface<Name extends keyof SurfaceCalls>(
    name: Name,
    ...parameters: Parameters<SurfaceCalls[Name]>
  ): Promise<Awaited<ReturnType<SurfaceCalls[Name]>>>;
}

/** What the folder dialogs need of the disk. */
export const fileOperations = { listFolder, makeFolder, findSaveTarget };

/** The host's end of the drawn layer in one frame. A question fails when its frame goes away. */
export function connectDrawnLayer(world: LayerWorld, host: DrawnLayerHost): DrawnLayerLink {
  function call(name: string, ...parameters: unknown[]) {
    const list = parameters.map((parameter) => JSON.stringify(parameter)).join();
    return world.evaluate(`${LAYER_GLOBAL}.${name}(${list})`);
  }
  /** A frame that is gone in the meantime needs neither a menu nor an answer. */
  function tell(name: string, ...parameters: unknown[]) {
    call(name, ...parameters).catch(() => {});
  }

  async function answer(id: number, request: () => unknown) {
    try {
      tell('settle', id, true, await request());
    } catch (error) {
      tell('settle', id, false, error instanceof Error ? error.message : String(error));
    }
  }

  return {
    setMenu: (menu) => tell('start', { platform: host.platform, menu }),
    toggleMenuBar: () => tell('toggleMenuBar'),
    ask: (question) => call('ask', question) as Promise<number>,
    chooseFolder: (dialog) => call('chooseFolder', dialog) as Promise<string | null>,
    chooseSavePath: (dialog) => call('chooseSavePath', dialog) as Promise<string | null>,
    callSurface: (name, ...parameters) => call(`surfaces.${name}`, ...parameters) as Promise<never>,
    receive(payload) {
      const { id, name, parameters } = JSON.parse(payload) as LayerRequest;
      const request = () => (host[name] as (...values: unknown[]) => unknown)(...parameters);
      if (id === undefined) request();
      else void answer(id, request);
    },
  };
}
