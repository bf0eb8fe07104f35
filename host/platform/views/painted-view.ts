import type { CDPSession, Protocol } from 'puppeteer-core';
import { texts } from '#host/texts/index.ts';
import type { SurfaceInput, SurfacePlace } from '../drawn-over-page/views/surface-contract.ts';
import { answerFileInputs, interceptFileInputs } from '../file-inputs.ts';
import { ignoreGone } from '../ignore-gone.ts';
import type { AppWindow } from '../window.ts';
import { type PageReport, pasteText, watchPage } from './page-watcher.ts';
import type { Screens } from './screens.ts';
import type { OpenSurface } from './window-surfaces.ts';

const PICTURE_QUALITY = 80;
const UNPAINTED_LIMIT = 3;
/** While so many pictures are unanswered, the browser makes no others, be it of a page's last change. */
const UNANSWERED_LIMIT = 3;
/** A page that changes all the time soon sends the next picture by itself. */
const STANDSTILL_MS = 100;
/** A page may ask the user this often before they press something in it again. */
const MOST_DIALOGS = 3;

/** How the page is laid out, and which surface it is captured for. */
interface Arrangement {
  surface: OpenSurface | null;
  pixelRatio: number;
  width: number;
  height: number;
}

const RESTING: Arrangement = { surface: null, pixelRatio: 1, width: 0, height: 0 };

/** What a view needs of the application's window. */
export type ViewWindow = Pick<AppWindow, 'surfaces' | 'chooseFiles' | 'chooseFolder'>;

interface PaintedViewOptions {
  /** The session of the page's browser. */
  control: CDPSession;
  /** The page's own session. */
  session: CDPSession;
  targetId: string;
  screens: Screens;
  /** Returns the open window, if any. */
  window(): ViewWindow | null;
  onTitle?(title: string): void;
  /** The user has pressed a key or a button of the mouse there. */
  onPress?(): void;
}

/**
 * A page of a headless browser, painted live into a surface of the application's window and
 * controlled from there.
 */
export class PaintedView {
  private surface: OpenSurface | null = null;
  private place: SurfacePlace | null = null;
  private pixelRatio = 1;
  private arranged: Arrangement = RESTING;
  private arranging: Promise<void> | null = null;
  private changed = false;
  private unpainted = 0;
  private unanswered = 0;
  /** Whether the page may look different by now from its latest picture. */
  private isOutdated = false;
  private standstill: NodeJS.Timeout | undefined;
  private pasting = Promise.resolve();
  private moving = false;
  private nextMove: Protocol.Input.DispatchMouseEventRequest | null = null;
  private dialog: Protocol.Page.JavascriptDialogOpeningEvent | null = null;
  /** How many dialogs the user has answered since they last pressed something in the page. */
  private answered = 0;

  constructor(private readonly options: PaintedViewOptions) {}

  async start(): Promise<void> {
    const { session } = this.options;
    session.on('Page.screencastFrame', (frame) => ignoreGone(this.paint(frame)));
    session.on('Page.javascriptDialogOpening', (dialog) => {
      this.dialog = dialog;
      ignoreGone(this.answerDialog());
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.dialog = null;
    });
    this.answerFileInputs(session);
    await session.send('Page.enable');
    await watchPage(session, (report) => this.onReport(report));
  }

  private answerFileInputs(session: CDPSession): void {
    answerFileInputs(session, () => this.surface && this.options.window());
    session.on('sessionattached', (frame: CDPSession) => {
      this.answerFileInputs(frame);
      ignoreGone(frame.send('Page.enable').then(() => interceptInAllFrames(frame, true)));
    });
  }

  /** Resolves when the page is laid out for the place and being captured. */
  async show(place: SurfacePlace): Promise<void> {
    const window = this.options.window();
    if (!window) throw new Error('No window is open to show the page in');
    this.surface?.close();
    this.place = place;
    const surface = window.surfaces.open(place, (input) => this.onInput(input));
    this.surface = surface;
    this.pixelRatio = await surface.pixelRatio;
    if (this.surface !== surface) return;
    ignoreGone(this.answerDialog());
    await this.arrange();
  }

  /** Moves the picture at once; the page's layout follows. Does nothing while the view is hidden. */
  async move(place: SurfacePlace): Promise<void> {
    if (!this.surface) return;
    this.place = place;
    const pixelRatio = await this.surface.move(place);
    if (pixelRatio === null) return this.hide();
    this.pixelRatio = pixelRatio;
    await this.arrange();
  }

  async hide(): Promise<void> {
    this.surface?.close();
    this.surface = null;
    this.place = null;
    await this.arrange();
  }

  /** Runs one layout at a time, since places can change faster than that. */
  private arrange(): Promise<void> {
    this.changed = true;
    this.arranging ??= (async () => {
      try {
        while (this.changed) {
          this.changed = false;
          await (this.place ? this.layOut(this.place) : this.rest());
        }
      } finally {
        this.arranging = null;
      }
    })();
    return this.arranging;
  }

  private async layOut(place: SurfacePlace): Promise<void> {
    const { session, control, screens } = this.options;
    const next = {
      surface: this.surface,
      pixelRatio: this.pixelRatio,
      width: Math.max(1, Math.round(place.width)),
      height: Math.max(1, Math.round(place.height)),
    };
    const last = this.arranged;
    this.arranged = next;
    if (next.pixelRatio !== last.pixelRatio) {
      // Older browsers support only one screen. The picture is coarser there, but good enough.
      await screens.move(control, this.options, next.pixelRatio).catch(() => {});
    }
    if (next.width !== last.width || next.height !== last.height) {
      const { width, height } = next;
      const metrics = { width, height, deviceScaleFactor: 0, mobile: false };
      await session.send('Emulation.setDeviceMetricsOverride', metrics);
    }
    if (next.surface === last.surface && !this.isOutdated) return;
    this.isOutdated = false;
    // A static page sends a picture only when the screencast starts.
    if (last.surface) await session.send('Page.stopScreencast');
    // Otherwise only one of the browser's pages would run at full speed.
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await interceptInAllFrames(session, true);
    await session.send('Page.startScreencast', { format: 'jpeg', quality: PICTURE_QUALITY });
  }

  private async rest(): Promise<void> {
    const { session, control, screens } = this.options;
    const last = this.arranged;
    if (last === RESTING) return;
    this.arranged = RESTING;
    await session.send('Page.stopScreencast');
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: false });
    await interceptInAllFrames(session, false);
    await session.send('Emulation.clearDeviceMetricsOverride');
    if (last.pixelRatio !== 1) await screens.move(control, this.options, 1);
  }

  private async paint({ data, metadata, sessionId }: Protocol.Page.ScreencastFrameEvent) {
    const { surface } = this;
    clearTimeout(this.standstill);
    this.unanswered += 1;
    this.isOutdated = this.unanswered >= UNANSWERED_LIMIT;
    const painted = surface?.paint(data, metadata.deviceWidth).catch(() => false);
    this.unpainted += 1;
    // Lets the next pictures be made in the meantime, but no more than the window can paint.
    if (this.unpainted >= UNPAINTED_LIMIT) await painted;
    void this.answer(sessionId);
    const isVisible = await painted;
    this.unpainted -= 1;
    if (isVisible === false && this.surface === surface) await this.hide();
  }

  private async answer(sessionId: number): Promise<void> {
    // Also counts if the page is just going elsewhere, and says nothing to it.
    await this.options.session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
    this.unanswered -= 1;
    if (this.unanswered > 0 || !this.isOutdated) return;
    this.standstill = setTimeout(() => ignoreGone(this.arrange()), STANDSTILL_MS);
  }

  private onReport(report: PageReport): void {
    if ('title' in report) this.options.onTitle?.(report.title);
    else if ('cursor' in report) this.surface?.setCursor(report.cursor);
    else if ('copied' in report) this.surface?.copy(report.copied);
    else this.surface?.openMenu(report.menu);
  }

  private onInput(input: SurfaceInput): void {
    const { session, targetId } = this.options;
    if ('pasted' in input) {
      const paste = () => pasteText(session, targetId, input.pasted);
      this.pasting = this.pasting.then(paste).catch(() => {});
    } else {
      // Pasting takes several steps, and what the user does next must not overtake it.
      void this.pasting.then(() => this.pass(input));
    }
  }

  private pass(input: Exclude<SurfaceInput, { pasted: string }>): void {
    const { session, onPress } = this.options;
    if ('key' in input || ('mouse' in input && input.mouse.type === 'mousePressed')) {
      // The key that has answered a dialog may be released in the page.
      if (!('key' in input && input.key.type === 'keyUp')) this.answered = 0;
      onPress?.();
    }
    if ('mouse' in input) this.onMouse(input.mouse);
    else if ('key' in input) ignoreGone(session.send('Input.dispatchKeyEvent', input.key));
    else if ('text' in input) ignoreGone(session.send('Input.insertText', input));
    else if ('composition' in input) {
      const { composition: text } = input;
      const end = { text, selectionStart: text.length, selectionEnd: text.length };
      ignoreGone(session.send('Input.imeSetComposition', end));
    } else {
      this.pixelRatio = input.pixelRatio;
      ignoreGone(this.arrange());
    }
  }

  /** A busy page gets only the latest of the moves that it missed. */
  private onMouse(event: Protocol.Input.DispatchMouseEventRequest): void {
    const { session } = this.options;
    if (event.type !== 'mouseMoved') {
      this.nextMove = null;
      ignoreGone(session.send('Input.dispatchMouseEvent', event));
    } else if (this.moving) {
      this.nextMove = event;
    } else {
      this.moving = true;
      const answered = () => {
        this.moving = false;
        const next = this.nextMove;
        this.nextMove = null;
        if (next) this.onMouse(next);
      };
      session.send('Input.dispatchMouseEvent', event).then(answered, answered);
    }
  }

  /**
   * While the view is hidden, dialogs are left to the agents. A page that asks without end would lock the
   * window, so its further dialogs are dismissed.
   */
  private async answerDialog(): Promise<void> {
    const { session, window } = this.options;
    const { dialog } = this;
    if (!dialog) return;
    let accept = dialog.type === 'beforeunload';
    if (!accept && !this.surface) return;
    if (!accept && this.answered < MOST_DIALOGS) {
      const choices = dialog.type === 'alert' ? [texts.ok] : [texts.ok, texts.cancel];
      const { message, url } = dialog;
      const question = { title: new URL(url).host || url, message, buttons: choices };
      accept = (await window()?.surfaces.ask(question)) === 0;
      this.answered += 1;
    }
    if (this.dialog !== dialog) return;
    const promptText = dialog.defaultPrompt;
    await session.send('Page.handleJavaScriptDialog', { accept, promptText });
  }
}

/** Frames of other sites have sessions of their own, but only while file inputs are intercepted. */
async function interceptInAllFrames(session: CDPSession, enabled: boolean): Promise<void> {
  await interceptFileInputs(session, enabled);
  await session.send('Target.setAutoAttach', {
    autoAttach: enabled,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: enabled ? [{ type: 'iframe' }] : [],
  });
}
