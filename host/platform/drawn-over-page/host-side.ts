import { randomUUID } from 'node:crypto';
import type { CDPSession } from 'puppeteer-core';
import { texts } from '#host/texts/index.ts';
import type { DrawnLayer, DrawnLayerHost } from './contract.ts';
import type { EditCommand } from './editing.ts';
import { findSaveTarget, listFolder, makeFolder } from './folders.ts';
import type { SurfaceCalls } from './views/surface-contract.ts';
import { LAYER_GLOBAL, type LayerRequest } from './wire.ts';

/** The world of the layer's script in one frame of the page. */
interface LayerWorld {
  /** Awaits the expression's value if it is a promise. */
  evaluate(expression: string): Promise<unknown>;
}

/** Menus and shortcuts are inactive in a frame until its first `setMenu`. */
export interface DrawnLayerLink extends DrawnLayer {
  /** Handles a message from the frame's script. */
  receive(payload: string): void;
  callSurface<Name extends keyof SurfaceCalls>(
    name: Name,
    ...parameters: Parameters<SurfaceCalls[Name]>
  ): Promise<Awaited<ReturnType<SurfaceCalls[Name]>>>;
}

export const fileOperations = { listFolder, makeFolder, findSaveTarget };

/** Lets Chromium carry out the command, as if its keys had been pressed. */
export async function runEditCommand(page: CDPSession, command: EditCommand): Promise<void> {
  const key = 'Unidentified';
  await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, commands: [command] });
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', key });
}

/**
 * The host's end of the drawn layer in one frame. Pending questions reject when the frame goes
 * away.
 */
export function connectDrawnLayer(world: LayerWorld, host: DrawnLayerHost): DrawnLayerLink {
  function call(name: string, ...parameters: unknown[]) {
    const list = parameters.map((parameter) => JSON.stringify(parameter)).join();
    return world.evaluate(`${LAYER_GLOBAL}.${name}(${list})`);
  }
  /** For calls that don't matter any more once the frame is gone. */
  function send(name: string, ...parameters: unknown[]) {
    call(name, ...parameters).catch(() => {});
  }

  /** Returns the id of a dialog that closes on this signal. */
  function dismissedBy(signal?: AbortSignal): string {
    const id = randomUUID();
    signal?.addEventListener('abort', () => send('dismiss', id), { once: true });
    return id;
  }

  async function answer(id: number, request: () => unknown) {
    try {
      send('settle', id, true, await request());
    } catch (error) {
      send('settle', id, false, error instanceof Error ? error.message : String(error));
    }
  }

  return {
    setMenu: (menu) => send('start', { platform: host.platform, menu, texts }),
    toggleMenuBar: () => send('toggleMenuBar'),
    ask: (question, settled) => call('ask', question, dismissedBy(settled)) as Promise<number>,
    chooseFolder: (dialog) => call('chooseFolder', dialog) as Promise<string | null>,
    chooseFiles: (dialog) => call('chooseFiles', dialog) as Promise<string[] | null>,
    async chooseSavePath(dialog, cancelled) {
      if (cancelled?.aborted) return null;
      return (await call('chooseSavePath', dialog, dismissedBy(cancelled))) as string | null;
    },
    takeClick: () => call('takeClick') as Promise<boolean>,
    callSurface: (name, ...parameters) => call(`surfaces.${name}`, ...parameters) as Promise<never>,
    receive(payload) {
      const { id, name, parameters } = JSON.parse(payload) as LayerRequest;
      const request = () => (host[name] as (...values: unknown[]) => unknown)(...parameters);
      if (id === undefined) request();
      else void answer(id, request);
    },
  };
}
