/**
 * Runs in the page's top frame before the page's own scripts. Provides `desktopApi` and
 * `desktopIpc`, shows the loading overlay, and keeps the window from closing without asking the
 * page.
 */
import { createAppCommandReceiver } from './app-command-receiver.ts';
import type { AppCommand } from './app-commands.ts';
import {
  contract,
  type DesktopApi,
  type DesktopIpc,
  type HostNotices,
  rawName,
} from './contract.ts';
import { watchFirstPaint } from './first-paint.ts';
import { prepareInstallationScreen } from './first-run.ts';
import { showLoadingOverlay } from './loading-overlay.ts';
import { NoticeListeners } from './notice-listeners.ts';
import { createPreviewViews } from './preview-view.ts';
import type { PageStart, ScriptCalls } from './shell-protocol.ts';
import {
  decode,
  encode,
  HOST_BINDING,
  type HostMessage,
  PAGE_RECEIVER,
  type PartPlace,
} from './wire.ts';

type Globals = {
  [HOST_BINDING]?: (text: string) => void;
  [PAGE_RECEIVER]?: ((text: string, place?: PartPlace) => void) & {
    takeFile(token: number): File | undefined;
  };
  /** Set by code that the host puts in front of this script. */
  quelixStart: PageStart;
  desktopApi: DesktopApi;
  desktopIpc: DesktopIpc;
  open: typeof window.open;
  navigation: typeof window.navigation;
};
const page = globalThis as unknown as Globals;

startBridge();

function startBridge(): void {
  const sendToHost = page[HOST_BINDING];
  // Without the host's function, the page's globals stay as they are.
  if (!sendToHost) return;
  // The page's own scripts no longer find the function by its name; this script goes on using its
  // reference.
  delete page[HOST_BINDING];
  if (page.quelixStart.needsInstallation) prepareInstallationScreen(localStorage, sessionStorage);

  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  // Files whose path has been asked for, by token, so that `takeFile` can hand them out until the
  // answer arrives.
  const files = new Map<number, File>();
  // Numbers both requests and file tokens. If the first call is for a file, its token is 1 and its
  // request has the id 2.
  let lastId = 0;

  function request(name: string, ...parameters: unknown[]): Promise<unknown> {
    lastId += 1;
    const id = lastId;
    return new Promise((resolve, reject) => {
      // Registered before sending, so that even an immediate answer finds its promise.
      waiting.set(id, { resolve, reject });
      sendToHost?.(encode({ id, name, parameters }));
    });
  }
  function send(name: string, ...parameters: unknown[]): void {
    sendToHost?.(encode({ name, parameters }));
  }
  function tellShell<Name extends keyof ScriptCalls>(
    name: Name,
    ...parameters: ScriptCalls[Name]
  ): void {
    send(name, ...parameters);
  }
  /** Only the host can find out where a `File` is on disk, and needs the `File` itself for that. */
  async function getPathForFile(file: File): Promise<unknown> {
    lastId += 1;
    const token = lastId;
    files.set(token, file);
    // Forgets the file on failure too, or the map would hold on to it.
    return request('get-path-for-file', token).finally(() => files.delete(token));
  }

  // This callback and `appCommands` refer to each other. That works because the callback first
  // runs when a listener is added, and by then both constants are set. It reports both counts
  // after a change to any notice's listeners.
  const notices = new NoticeListeners((counts) =>
    appCommands.listenersChanged(counts('close-request'), counts('app-command')),
  );
  const appCommands = createAppCommandReceiver({
    epoch: crypto.randomUUID(),
    call: tellShell,
    emit: (commandId) => notices.emit('app-command', [commandId]),
  });

  const partsReceived = new Map<number, Map<number, string>>();
  /** Returns the whole message once its last part is there. A part may come twice. */
  function join(part: string, { message, index, count }: PartPlace): string | undefined {
    const parts = partsReceived.get(message) ?? new Map<number, string>();
    partsReceived.set(message, parts.set(index, part));
    // Parts are kept by index, so a repeated one doesn't raise the size: after parts 0, 0 and 1 of
    // three, the size is 2 and the message still waits.
    if (parts.size < count) return undefined;
    partsReceived.delete(message);
    // Joins by index, so the parts may arrive in any order.
    return Array.from({ length: count }, (_, each) => parts.get(each)).join('');
  }

  function receive(received: string, place?: PartPlace): void {
    const text = place ? join(received, place) : received;
    if (text === undefined) return;
    const message = decode(text) as HostMessage;
    if ('notice' in message) {
      // Commands go through their receiver, which passes them to the page's listeners by its
      // `emit`; other notices go there directly.
      if (message.notice === 'app-command') appCommands.receive(message.payload[0] as AppCommand);
      else notices.emit(message.notice, message.payload);
      return;
    }
    // An answer whose id isn't waiting is ignored.
    const call = waiting.get(message.answerTo);
    waiting.delete(message.answerTo);
    if ('error' in message) call?.reject(new Error(message.error));
    else call?.resolve(message.value);
  }
  // A property defined this way can't be reassigned or deleted, and doesn't show up when the
  // globals are enumerated.
  Object.defineProperty(page, PAGE_RECEIVER, {
    value: Object.assign(receive, { takeFile: (token: number) => files.get(token) }),
  });

  const api: Record<string, unknown> = {
    removeAllListeners: (name: string) => notices.clear(name),
  };
  for (const [name, entry] of Object.entries(contract)) {
    // Names with a hyphen get no method here, but `desktopIpc` takes any name.
    if (name.includes('-')) continue;
    const raw = rawName(name);
    if (entry.kind === 'notice') {
      // The page gets back a function that removes just this registration.
      api[name] = (listener: (...payload: unknown[]) => void) =>
        notices.add(raw, listener, { clearable: entry.clearable });
    } else {
      const call = entry.kind === 'send' ? send : request;
      api[name] = (...parameters: unknown[]) => call(raw, ...parameters);
    }
  }
  // Set after the loop, so that it replaces any method made there under this name, which would
  // send the `File` itself instead of a token.
  api.getPathForFile = getPathForFile;

  const previewViews = createPreviewViews({
    load: async (...load) => void (await request('preview-view-load', ...load)),
    go: (...step) => send('preview-view-go', ...step),
    place: (...place) => send('preview-view-place', ...place),
    close: (id) => send('preview-view-close', id),
  });
  api.openPreviewView = previewViews.open;
  // Not clearable, so the page's `removeAllListeners` leaves it in place.
  notices.add('preview-view-changed', (...change) =>
    previewViews.changed(...(change as HostNotices['preview-view-changed'])),
  );
  page.desktopApi = Object.freeze(api) as DesktopApi;

  const ipc = {
    invoke: (name: string, ...parameters: unknown[]) =>
      name === 'get-path-for-file'
        ? getPathForFile(parameters[0] as File)
        : request(name, ...parameters),
    // The wrapper puts an empty event object before the payload. As it is a new function each
    // time, `off` can only find the registration by the page's own `handler`.
    on: (name: string, handler: (event: object, ...payload: unknown[]) => void) =>
      void notices.add(name, (...payload) => handler({}, ...payload), { handler }),
    off: (name: string, handler: unknown) => notices.remove(name, handler),
  };
  page.desktopIpc = Object.freeze(ipc) as unknown as DesktopIpc;

  // Opens nothing itself: a relative address is resolved against the page's, the host is told, and
  // the caller gets null, as from a blocked popup.
  page.open = (address) => {
    if (address) tellShell('window-requested', new URL(address, location.href).href);
    return null;
  };
  // The host only sees requests over the network. Addresses with other schemes would start other
  // programs.
  page.navigation.addEventListener('navigate', (event) => {
    // A download passes whatever its scheme, for example from a `blob:` address.
    const isDownload = event.downloadRequest !== null;
    if (!isDownload && !/^https?:/.test(event.destination.url)) event.preventDefault();
  });
  // The host then asks the page's close listeners, and closes the window itself.
  addEventListener('beforeunload', (event) => event.preventDefault());
  // The watcher reports any saved text at once, so starting it here puts that report after
  // "page-painted".
  showLoadingOverlay(() => {
    tellShell('page-painted');
    watchFirstPaint((text) => tellShell('first-paint-changed', text));
  });
}
