/**
 * The layer is a script in the page's process. Its requests reach the host as text through a
 * function that the browser provides; the host answers by evaluating expressions.
 */
import type { HostTexts } from '#host/texts/index.ts';
import type { DrawnLayer, DrawnLayerHost, MenuLayout, Question, SaveDialog } from './contract.ts';
import type { SurfaceCalls } from './views/surface-contract.ts';

/** The function that takes those requests, in the script's own world. */
export const REQUEST_BINDING = 'quelixLayerRequest';
/** The global variable that holds the script's `LayerEndpoint`. */
export const LAYER_GLOBAL = 'quelixLayer';

export type HostCalls = Omit<DrawnLayerHost, 'platform'>;

export interface LayerRequest {
  /** Absent when no answer is expected. */
  id?: number;
  name: keyof HostCalls;
  parameters: unknown[];
}

export interface LayerEndpoint extends Omit<DrawnLayer, 'setMenu' | 'ask' | 'chooseSavePath'> {
  /** Shortcuts and menus are inactive until then; links are handled from the start. */
  start(options: { platform: NodeJS.Platform; menu: MenuLayout; texts: HostTexts }): void;
  /** `value` is the answer, or the error's message. */
  settle(id: number, ok: boolean, value: unknown): void;
  ask(question: Question, id: string): Promise<number>;
  chooseSavePath(dialog: SaveDialog, id: string): Promise<string | null>;
  /** Cancels the dialog with this id, if it is still open. */
  dismiss(id: string): void;
  surfaces: SurfaceCalls;
}
