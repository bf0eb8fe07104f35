import type { DrawnLayer, EditCommand } from '../drawn/contract.ts';
import type { DrawnLayerLink } from '../drawn/host-side.ts';
import type { SurfaceCalls, SurfaceInput, SurfacePlace } from '../drawn/surface-contract.ts';

/** The parts of the window in which pages of other browsers are painted. */
export interface WindowSurfaces {
  open(place: SurfacePlace, onInput: (input: SurfaceInput) => void): OpenSurface;
  ask: DrawnLayer['ask'];
}

/** Everything fails, or answers nothing, once the window has another document. */
export interface OpenSurface {
  /** How many pixels of the screen one of the page's has. */
  pixelRatio: Promise<number>;
  move(place: SurfacePlace): Promise<number | null>;
  /** A JPEG picture in base64, `width` pixels of the page wide. False: nobody can see it any more. */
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
