/**
 * The drawn part is a script in the page's process, the rest of the host is not. Requests go out as
 * text through a function of the browser, answers come back as evaluated expressions.
 */
import type { DrawnLayer, DrawnLayerHost, MenuLayout } from './contract.ts';
import type { SurfaceCalls } from './surface-contract.ts';

/** The function that the browser puts into the script's world; it takes one string. */
export const REQUEST_BINDING = 'quelixLayerRequest';
/** Under this name the script's world holds a `LayerEndpoint`. */
export const LAYER_GLOBAL = 'quelixLayer';

export type HostCalls = Omit<DrawnLayerHost, 'platform'>;

export interface LayerRequest {
  /** Only where an answer is awaited. */
  id?: number;
  name: keyof HostCalls;
  parameters: unknown[];
}

export interface LayerEndpoint extends Omit<DrawnLayer, 'setMenu'> {
  /** Until then keys and menus do nothing; links are watched from the first moment. */
  start(options: { platform: NodeJS.Platform; menu: MenuLayout }): void;
  /** `value` is the answer, or the message of the error. */
  settle(id: number, ok: boolean, value: unknown): void;
  surfaces: SurfaceCalls;
}
