/*
 * Sets up the layer inside the page and puts its endpoint on a global. Calls to the host leave as
 * JSON through a global binding; those that want an answer carry an id, and `settle` later
 * finishes the matching promise. Until `start` brings the menu layout, no menu opens. Menus and
 * dialogs share one stage, and a dialog closes the menus before it opens.
 */
import { setTexts } from '#host/texts/index.ts';
import type { DrawnLayerHost, MenuLayout } from './contract.ts';
import { refuseStrayDrops } from './drops.ts';
import { chooseFiles, chooseFolder, chooseSavePath } from './folder-dialogs.ts';
import { watchKeyboard } from './keyboard.ts';
import { watchLinks } from './links.ts';
import { Menus } from './menus.ts';
import { hideOwnAddresses } from './own-addresses.ts';
import { afterPage } from './page-turn.ts';
import { ask } from './question.ts';
import { Stage } from './stage.ts';
import { createSurfaces } from './views/surfaces.ts';
import {
  type HostCalls,
  LAYER_GLOBAL,
  type LayerEndpoint,
  type LayerRequest,
  REQUEST_BINDING,
} from './wire.ts';

function startDrawnLayer(send: (request: LayerRequest) => void): LayerEndpoint {
  // Keyed by request id. An entry stays until `settle` has used it.
  const waiting = new Map<number, (ok: boolean, value: unknown) => void>();
  let lastId = 0;

  function request<Answer>(name: keyof HostCalls, ...parameters: unknown[]) {
    const id = ++lastId;
    return new Promise<Answer>((resolve, reject) => {
      // Registered before sending, so that even an immediate answer finds its entry. A first
      // `listFolder()` sends id 1 with the parameters `['~', false]`.
      waiting.set(id, (ok, value) =>
        ok ? resolve(value as Answer) : reject(new Error(String(value))),
      );
      send({ id, name, parameters });
    });
  }

  // `start` changes `platform` on this same object, so its users must read it at the time of use.
  // Messages without an id get no answer.
  const host: DrawnLayerHost = {
    platform: 'linux',
    chooseMenuItem: (id) => send({ name: 'chooseMenuItem', parameters: [id] }),
    runEditCommand(command) {
      // Surfaces come first. A surface returns false for pasting, and the command then goes to the
      // host.
      if (!surfaces.runEditCommand(command))
        send({ name: 'runEditCommand', parameters: [command] });
    },
    openLink: (address) => send({ name: 'openLink', parameters: [address] }),
    toggleMenuBar: () => send({ name: 'toggleMenuBar', parameters: [] }),
    onSurfaceInput: (id, input) => send({ name: 'onSurfaceInput', parameters: [id, input] }),
    listFolder: (path = '~', acceptsFile = false) => request('listFolder', path, acceptsFile),
    makeFolder: (parent, name) => request('makeFolder', parent, name),
    findSaveTarget: (folder, name) => request('findSaveTarget', folder, name),
  };
  const inFrame = window.parent !== window;
  const stage = new Stage();
  const menus = new Menus(stage, host);
  let layout: MenuLayout | undefined;
  const surfaces = createSurfaces(host, ({ x, y }, isUsable) => {
    if (layout && !stage.isModal) menus.openAt(x, y, layout.contextMenu, isUsable);
  });

  function toggleMenuBar() {
    if (menus.isOpen) menus.close();
    else if (inFrame) {
      // The menu bar takes the focus to receive keys. When it returns, the frame gets it back, but
      // not the element inside.
      const focused = document.activeElement as HTMLElement | null;
      // Has to be captured before the menu bar takes the focus; `once` keeps later returns to the
      // window from moving it again.
      window.addEventListener('focus', () => focused?.focus(), { once: true });
      host.toggleMenuBar();
    } else if (layout && !stage.isModal) menus.openBar(layout.menus);
  }

  let hasClicked = false;
  // Scripts can only make clicks that aren't trusted.
  const noteClick = ({ isTrusted }: Event) => {
    hasClicked ||= isTrusted;
  };
  // Registered before the stage's and surfaces' own window listeners, which stop clicks inside
  // them from going further.
  window.addEventListener('click', noteClick, { capture: true });
  watchLinks(inFrame, host.openLink);
  refuseStrayDrops();
  if (!inFrame) hideOwnAddresses();
  watchKeyboard({ stage, menus, host, layout: () => layout, toggleMenuBar });
  afterPage(
    'contextmenu',
    () => true,
    (event) => {
      // Chromium's menu is suppressed even while there is no layout to show.
      event.preventDefault();
      if (layout) menus.openAt(event.clientX, event.clientY, layout.contextMenu);
    },
  );

  return {
    start({ platform, menu, texts }) {
      setTexts(texts);
      menus.close();
      host.platform = platform;
      layout = menu;
    },
    settle(id, ok, value) {
      // An unknown or already settled id does nothing.
      waiting.get(id)?.(ok, value);
      waiting.delete(id);
    },
    toggleMenuBar,
    surfaces,
    ask: (question, id) => beforeDialog(() => ask(stage, host.platform, question, id)),
    chooseFolder: (dialog) => beforeDialog(() => chooseFolder(stage, host, dialog)),
    chooseFiles: (dialog) => beforeDialog(() => chooseFiles(stage, host, dialog)),
    chooseSavePath: (dialog, id) => beforeDialog(() => chooseSavePath(stage, host, dialog, id)),
    dismiss: (id) => stage.dismiss(id),
    async takeClick() {
      // Reading also resets: after one click, the first call gives true and the next false.
      const isNew = hasClicked;
      hasClicked = false;
      return isNew;
    },
  };

  function beforeDialog<Answer>(open: () => Answer): Answer {
    menus.close();
    return open();
  }
}

const world = globalThis as unknown as Record<string, unknown>;
world[LAYER_GLOBAL] = startDrawnLayer((request) => {
  // Looked up for each request, so the binding needn't exist when the layer starts.
  const send = world[REQUEST_BINDING] as (text: string) => void;
  send(JSON.stringify(request));
});
