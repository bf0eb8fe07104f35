/*
 * Draws a menu bar or a context menu on a surface over the page and turns keys and mouse events
 * into one active row, whose command then goes to the host. Opening either kind closes what was
 * open before and draws afresh. Keys come in through `onKey`, while the surface listens to the
 * mouse itself; both ways end in `activate` and `choose`. An open menu under the bar is redrawn
 * whenever another title is taken, and closing drops the surface and returns the focus to a frame
 * that had it.
 */
import { texts } from '#host/texts/index.ts';
import type { DrawnLayerHost, Menu, MenuItem } from './contract.ts';
import { canRun } from './editing.ts';
import { element } from './element.ts';
import { showKeys } from './key-combinations.ts';
import type { Stage } from './stage.ts';

/**
 * Whether a row can be used is recorded only in `ariaDisabled` of its element, which the keyboard,
 * the mouse and `choose` all consult.
 */
interface Row {
  item: MenuItem;
  drawn: HTMLElement;
}

/**
 * The menu bar and the context menu. The page keeps its focus and selection while they are open, so
 * that their commands act on them.
 */
export class Menus {
  /** Covers the window, so that a press outside the menu closes it and does nothing else. */
  private surface: HTMLElement | undefined;
  private menus: Menu[] = [];
  /**
   * In the same order as `menus`, so `title` is an index into both. Empty for a context menu,
   * which is how `onKey` tells the two kinds apart.
   */
  private titles: HTMLElement[] = [];
  private title = 0;
  private menu: HTMLElement | undefined;
  private rows: Row[] = [];
  private active: Row | undefined;
  /** Read out by screen readers, since the focus doesn't move. */
  private spoken = element('div', { class: 'spoken', role: 'status' });
  private frame: HTMLIFrameElement | undefined;

  constructor(
    private readonly stage: Stage,
    private readonly host: DrawnLayerHost,
  ) {}

  get isOpen(): boolean {
    return this.surface !== undefined;
  }

  openBar(menus: Menu[]): void {
    if (menus.length === 0) return;
    const surface = this.openSurface();
    // Set after `openSurface`, because that closes an earlier menu and empties these lists.
    this.menus = menus;
    this.titles = menus.map(({ label }) =>
      element('div', { role: 'menuitem', 'aria-haspopup': 'menu' }, label),
    );
    const attributes = { class: 'bar', role: 'menubar', 'aria-label': texts.menuBar };
    surface.append(element('div', attributes, ...this.titles));
    this.goToTitle(0);
  }

  openAt(
    x: number,
    y: number,
    items: MenuItem[],
    isUsable = (item: MenuItem) => !item.edit || canRun(item.edit),
  ): void {
    if (items.length === 0) return;
    this.openSurface();
    const menu = this.drawMenu(items, isUsable);
    place(menu, x, y, y);
  }

  close(): void {
    if (!this.surface) return;
    this.stage.remove(this.surface);
    this.surface = undefined;
    this.menus = [];
    this.titles = [];
    this.menu = undefined;
    // By now `surface` is undefined, so if moving the focus sets off `onLeave`, the nested call
    // returns at once.
    this.frame?.focus();
    this.frame = undefined;
    window.removeEventListener('blur', this.onLeave);
    window.removeEventListener('resize', this.onLeave);
  }

  onKey(event: KeyboardEvent): void {
    const forward = isRightToLeft() ? 'ArrowLeft' : 'ArrowRight';
    const { key } = event;
    // Escape goes back one level at a time, from a menu to the bar and then out. A context menu
    // has no titles and closes at once.
    if (key === 'Escape' && this.menu && this.titles.length > 0) this.closeMenu();
    else if (key === 'Escape' || key === 'Tab' || key === 'F10') this.close();
    else if (key === 'ArrowLeft' || key === 'ArrowRight') {
      if (this.titles.length > 0) this.goToTitle(this.title + (key === forward ? 1 : -1));
    } else if (!this.menu) this.onBarKey(key);
    else this.onMenuKey(key);
  }

  private onBarKey(key: string): void {
    if (['ArrowDown', 'ArrowUp', 'Enter', ' '].includes(key)) {
      this.openTitle();
      this.step(key === 'ArrowUp' ? -1 : 1);
    } else if (key.length === 1) {
      const place = nextStartingWith(key, this.title, this.menus);
      if (place >= 0) this.goToTitle(place);
    }
  }

  private onMenuKey(key: string): void {
    if (key === 'ArrowDown') this.step(1);
    else if (key === 'ArrowUp') this.step(-1);
    else if (key === 'Home' || key === 'End') {
      // Without an active row `step` starts from an end: Home reaches the first usable row, End
      // the last.
      this.activate(undefined);
      this.step(key === 'Home' ? 1 : -1);
    } else if (key === 'Enter' || key === ' ') this.choose(this.active);
    else if (key.length === 1) {
      const usable = this.usableRows();
      const place = this.active ? usable.indexOf(this.active) : -1;
      const items = usable.map(({ item }) => item);
      this.activate(usable[nextStartingWith(key, place, items)] ?? this.active);
    }
  }

  private openSurface(): HTMLElement {
    this.close();
    this.spoken.textContent = '';
    const surface = element('div', { class: 'menus', popover: 'manual', tabindex: '-1' });
    surface.append(this.spoken);
    surface.addEventListener('mousedown', (event) => this.onPress(event));
    surface.addEventListener('mousemove', (event) => this.onMove(event));
    // Choosing on release lets a single drag press a title, move down to a row and run it.
    surface.addEventListener('mouseup', (event) => {
      if (event.button === 0) this.choose(this.rowAt(event));
    });
    this.surface = surface;
    this.stage.show(surface);
    // Key presses inside a frame wouldn't reach the menu.
    if (document.activeElement instanceof HTMLIFrameElement) {
      this.frame = document.activeElement;
      surface.focus();
    }
    window.addEventListener('blur', this.onLeave);
    window.addEventListener('resize', this.onLeave);
    return surface;
  }

  /**
   * Kept as one stored function, so that `close` can remove the same listener that `openSurface`
   * added.
   */
  private readonly onLeave = () => this.close();

  private drawMenu(items: MenuItem[], isUsable: (item: MenuItem) => boolean): HTMLElement {
    this.menu?.remove();
    // A row of the old menu isn't among the new ones: `indexOf` would give -1, and stepping up
    // would start at -2, the second row from the end.
    this.active = undefined;
    this.rows = items.map((item) => {
      const attributes = { role: 'menuitem', 'aria-label': item.label };
      const drawn = element('div', attributes, element('span', {}, item.label));
      if (item.keys) drawn.append(element('kbd', {}, showKeys(item.keys, this.host.platform)));
      if (item.startsGroup) drawn.classList.add('group');
      if (!isUsable(item)) drawn.ariaDisabled = 'true';
      return { item, drawn };
    });
    const menu = element('div', { class: 'menu', role: 'menu' });
    menu.append(...this.rows.map(({ drawn }) => drawn));
    this.menu = menu;
    this.surface?.append(menu);
    return menu;
  }

  private closeMenu(): void {
    this.menu?.remove();
    this.menu = undefined;
    this.markTitle();
  }

  private goToTitle(place: number): void {
    // Wraps at both ends: with three titles, -1 becomes 2 and 3 becomes 0.
    this.title = (place + this.titles.length) % this.titles.length;
    if (this.menu) {
      this.openTitle();
      this.step(1);
    } else this.markTitle();
  }

  private openTitle(): void {
    const title = this.titles[this.title]?.getBoundingClientRect();
    const menu = this.drawMenu(this.menus[this.title]?.items ?? [], () => true);
    const underBar = (title?.bottom ?? 0) + 4;
    if (title) place(menu, isRightToLeft() ? title.right : title.left, underBar, underBar);
    this.markTitle();
  }

  private markTitle(): void {
    this.titles.forEach((title, index) => {
      title.classList.toggle('active', index === this.title);
      title.ariaExpanded = String(index === this.title && this.menu !== undefined);
    });
    this.spoken.textContent = this.menus[this.title]?.label ?? '';
  }

  private usableRows(): Row[] {
    return this.rows.filter(({ drawn }) => drawn.ariaDisabled !== 'true');
  }

  private step(by: 1 | -1): void {
    const usable = this.usableRows();
    // With three usable rows, going down from the last gives 3 % 3 = 0, the first, and going up
    // from the first gives -1, which `at` counts from the end. With no usable row the remainder is
    // NaN, `at` finds nothing and no row becomes active.
    const place = this.active ? usable.indexOf(this.active) + by : by > 0 ? 0 : -1;
    this.activate(usable.at(place % usable.length));
  }

  private activate(row: Row | undefined): void {
    if (row === this.active) return;
    this.active?.drawn.classList.remove('active');
    this.active = row;
    row?.drawn.classList.add('active');
    row?.drawn.scrollIntoView({ block: 'nearest' });
    if (row) this.spoken.textContent = row.item.label;
  }

  private choose(row: Row | undefined): void {
    if (!row || row.drawn.ariaDisabled === 'true') return;
    const { id, edit } = row.item;
    // Closing first gives a frame its focus back before the command is sent.
    this.close();
    if (edit) this.host.runEditCommand(edit);
    else this.host.chooseMenuItem(id);
  }

  private onPress(event: MouseEvent): void {
    // The page keeps the focus.
    event.preventDefault();
    const title = this.titleAt(event);
    if (title >= 0) {
      // Read before `title` changes; afterwards a press on any title would look like one on the
      // open menu's title.
      const wasOpen = this.menu && title === this.title;
      this.title = title;
      if (wasOpen) this.closeMenu();
      else this.openTitle();
    } else if (!(event.target instanceof Element && event.target.closest('.menu'))) this.close();
  }

  private onMove(event: MouseEvent): void {
    const title = this.titleAt(event);
    if (title >= 0 && title !== this.title) {
      this.title = title;
      if (this.menu) this.openTitle();
      else this.markTitle();
    }
    const row = this.rowAt(event);
    if (this.menu) this.activate(row?.drawn.ariaDisabled === 'true' ? undefined : row);
  }

  private titleAt(event: Event): number {
    return this.titles.indexOf(event.target as HTMLElement);
  }

  private rowAt(event: Event): Row | undefined {
    const { target } = event;
    return this.rows.find(({ drawn }) => target instanceof Node && drawn.contains(target));
  }
}

function isRightToLeft(): boolean {
  return getComputedStyle(document.body ?? document.documentElement).direction === 'rtl';
}

/** Places the menu at a point, inside the window: above `top` when it doesn't fit below `bottom`. */
function place(menu: HTMLElement, x: number, bottom: number, top: number): void {
  const margin = 4;
  // The size is known only once the menu is in the document, so `drawMenu` has to append it before
  // this is called.
  const { offsetWidth: width, offsetHeight: height } = menu;
  const left = isRightToLeft() ? x - width : x;
  const fits = bottom + height + margin <= innerHeight;
  // In a window 600 high, a menu of 200 opened at 500 would end at 700, so it goes to 500 - 200 =
  // 300 and ends at the point instead.
  const y = fits ? bottom : Math.min(top, innerHeight - margin) - height;
  menu.style.left = `${Math.max(margin, Math.min(left, innerWidth - width - margin))}px`;
  menu.style.top = `${Math.max(margin, y)}px`;
}

function nextStartingWith(letter: string, after: number, labels: { label: string }[]): number {
  // Begins after the current place and comes to it last, so repeating a letter cycles through the
  // matches: with three labels and `after` 1 the order is 2, 0, 1. An `after` of -1 begins at 0.
  const order = [...labels.keys()].map((step) => (after + 1 + step) % labels.length);
  const wanted = letter.toLowerCase();
  return order.find((place) => labels[place]?.label.toLowerCase().startsWith(wanted)) ?? -1;
}
