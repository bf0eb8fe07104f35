/*
 * Keeps the open surfaces in a map by id and passes each of the host's calls to the surface it
 * names. An entry lasts from `open` to `close`; a call with an unknown id does nothing, which
 * `move` reports as null and `paint` as false.
 */
import type { DrawnLayerHost, MenuItem } from '../contract.ts';
import type { EditCommand } from '../editing.ts';
import { Surface } from './surface.ts';
import type { SurfaceCalls } from './surface-contract.ts';

export interface Surfaces extends SurfaceCalls {
  /**
   * Returns false when no surface has the focus, or when the window's own browser has to act first.
   */
  runEditCommand(command: EditCommand): boolean;
}

export function createSurfaces(
  host: DrawnLayerHost,
  showMenu: (at: { x: number; y: number }, isUsable: (item: MenuItem) => boolean) => void,
): Surfaces {
  const surfaces = new Map<number, Surface>();
  return {
    open(id, place) {
      // Opening an id again keeps its surface and only places it anew. A second one would push the
      // first out of the map, where `close` could no longer reach it.
      const surface =
        surfaces.get(id) ??
        new Surface(
          () => host.platform,
          (input) => host.onSurfaceInput(id, input),
        );
      surfaces.set(id, surface);
      surface.place(place);
      return devicePixelRatio;
    },
    move(id, place) {
      surfaces.get(id)?.place(place);
      return surfaces.has(id) ? devicePixelRatio : null;
    },
    async paint(id, picture, width) {
      await surfaces.get(id)?.paint(picture, width);
      // Looked up again after the wait, because the surface may have been closed while it painted.
      return surfaces.has(id);
    },
    setCursor: (id, cursor) => surfaces.get(id)?.setCursor(cursor),
    openMenu(id, usable) {
      const surface = surfaces.get(id);
      if (surface) showMenu(surface.lastPress, ({ edit }) => !edit || usable.includes(edit));
    },
    copy: (id, text) => surfaces.get(id)?.copy(text),
    close(id) {
      surfaces.get(id)?.close();
      surfaces.delete(id);
    },
    runEditCommand(command) {
      const focused = [...surfaces.values()].find((surface) => surface.hasFocus);
      return focused?.runEditCommand(command) ?? false;
    },
  };
}
