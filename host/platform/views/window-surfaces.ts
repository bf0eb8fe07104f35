import type { DrawnLayer } from '../drawn-over-page/contract.ts';
import type { EditCommand } from '../drawn-over-page/editing.ts';
import type { DrawnLayerLink } from '../drawn-over-page/host-side.ts';
import type {
  SurfaceCalls,
  SurfaceInput,
  SurfacePlace,
} from '../drawn-over-page/views/surface-contract.ts';

/** The parts of the window where other browsers' pages are painted. */
export interface WindowSurfaces {
  open(place: SurfacePlace, onInput: (input: SurfaceInput) => void): OpenSurface;
  ask: DrawnLayer['ask'];
}

/** All calls fail or return null once the window has loaded another document. */
export interface OpenSurface {
  /** The device pixel ratio. */
  pixelRatio: Promise<number>;
  move(place: SurfacePlace): Promise<number | null>;
  /**
   * `picture` is a base64 JPEG showing `width` CSS pixels of the page. Resolves to false when the
   * surface is gone.
   */
  paint(picture: string, width: number): Promise<boolean>;
  setCursor(cursor: string): void;
  openMenu(usable: EditCommand[]): void;
  copy(text: string): void;
  close(): void;
}

type Layer = Pick<DrawnLayerLink, 'callSurface' | 'ask'>;
type Tell = <Name extends keyof SurfaceCalls>(
  name: Name,
  ...parameters: Parameters<SurfaceCalls[Name]>
) => void;

export function createWindowSurfaces(layer: () => Layer) {
  const listeners = new Map<number, (input: SurfaceInput) => void>();
  let lastId = 0;

  const surfaces: WindowSurfaces = {
    ask: async (question) => layer().ask(question),
    open(place, onInput) {
      const id = ++lastId;
      listeners.set(id, onInput);
      const call: Layer['callSurface'] = (name, ...parameters) =>
        Promise.resolve().then(() => layer().callSurface(name, ...parameters));
      const tell: Tell = (name, ...parameters) => {
        call(name, ...parameters).catch(() => {});
      };
      return {
        pixelRatio: call('open', id, place),
        move: (place) => call('move', id, place),
        paint: (picture, width) => call('paint', id, picture, width),
        setCursor: (cursor) => tell('setCursor', id, cursor),
        openMenu: (usable) => tell('openMenu', id, usable),
        copy: (text) => tell('copy', id, text),
        close() {
          listeners.delete(id);
          tell('close', id);
        },
      };
    },
  };
  return {
    surfaces,
    onInput: (surface: number, input: SurfaceInput) => listeners.get(surface)?.(input),
  };
}
