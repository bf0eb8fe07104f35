import { texts } from '#host/texts/index.ts';
import type { FolderListing } from './contract.ts';
import { element, icon } from './element.ts';

export type Entry = FolderListing['entries'][number];

interface EntryListOptions {
  /** Lets the user select several files. */
  multiple?: boolean;
  /** Shown in place of no entries. */
  emptyText: string;
  onSelect(): void;
  /** An entry was double-clicked, or Enter was pressed. */
  onOpen(): void;
}

/** The contents of one folder, in which the user selects. */
export class EntryList {
  readonly box = element('div', {
    class: 'list',
    role: 'listbox',
    tabindex: '0',
    'aria-label': texts.content,
  });
  private entries: Entry[] = [];
  private rows: HTMLElement[] = [];
  private chosen = new Set<Entry>();
  /** Where the keyboard is. */
  private current = -1;
  /** Where a range begins. */
  private anchor = -1;
  private typed = { text: '', at: 0 };

  constructor(private readonly options: EntryListOptions) {
    if (options.multiple) this.box.ariaMultiSelectable = 'true';
    this.box.addEventListener('mousedown', (event) => {
      const place = this.placeOf(event);
      if (event.shiftKey) this.extendTo(place);
      else if (event.ctrlKey || event.metaKey) this.toggle(place);
      else this.select(place);
    });
    this.box.addEventListener('dblclick', (event) => {
      if (this.placeOf(event) >= 0) options.onOpen();
    });
  }

  get selected(): Entry[] {
    return this.entries.filter((entry) => this.chosen.has(entry));
  }

  show(entries: Entry[], selectedPath?: string): void {
    this.entries = entries;
    this.rows = entries.map(({ name, isFolder }, index) =>
      element(
        'div',
        { id: `row${index}`, role: 'option', title: name, 'aria-selected': 'false' },
        icon(isFolder ? 'folder' : 'file'),
        element('span', {}, name),
      ),
    );
    const empty = element('p', { class: 'empty' }, this.options.emptyText);
    this.box.replaceChildren(...(this.rows.length > 0 ? this.rows : [empty]));
    this.box.scrollTop = 0;
    this.select(entries.findIndex(({ path }) => path === selectedPath));
  }

  /** Returns false for keys that mean nothing here. */
  takeKey({ key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
    if (altKey) return false;
    if (ctrlKey || metaKey) {
      if (key.toLowerCase() !== 'a' || !this.options.multiple) return false;
      this.choose(this.entries.filter(({ isFolder }) => !isFolder));
      return true;
    }
    const last = this.entries.length - 1;
    const page = Math.floor(this.box.clientHeight / (this.rows[0]?.offsetHeight ?? 1)) - 1;
    const goTo: Record<string, number> = {
      ArrowDown: this.current + 1,
      ArrowUp: this.current - 1,
      PageDown: this.current + page,
      PageUp: this.current - page,
      Home: 0,
      End: last,
    };
    const wanted = goTo[key];
    if (wanted !== undefined) {
      const place = Math.min(Math.max(wanted, 0), last);
      if (shiftKey) this.extendTo(place);
      else this.select(place);
    } else if (key === 'Enter') this.options.onOpen();
    else if (key.length === 1) this.jumpTo(key);
    else return false;
    return true;
  }

  /** Selects the entry at this place alone, or nothing for -1. */
  private select(place: number): void {
    const entry = this.entries[place];
    this.current = place;
    this.anchor = place;
    this.choose(entry ? [entry] : []);
  }

  private extendTo(place: number): void {
    if (!this.options.multiple || place < 0 || this.anchor < 0) {
      this.select(place);
      return;
    }
    this.current = place;
    const [first, last] = [this.anchor, place].sort((a, b) => a - b) as [number, number];
    this.choose(this.entries.slice(first, last + 1));
  }

  private toggle(place: number): void {
    const entry = this.entries[place];
    if (!this.options.multiple || !entry) {
      this.select(place);
      return;
    }
    this.current = place;
    this.anchor = place;
    const isChosen = this.chosen.has(entry);
    const others = this.selected.filter((other) => other !== entry);
    this.choose(isChosen ? others : [...others, entry]);
  }

  private choose(entries: Entry[]): void {
    // Several entries can only be files: a folder is opened, not picked.
    const next = new Set(entries.length > 1 ? entries.filter((one) => !one.isFolder) : entries);
    // Only these, because a folder may have thousands of rows.
    for (const entry of new Set([...this.chosen, ...next])) {
      const row = this.rows[this.entries.indexOf(entry)];
      if (row) row.ariaSelected = String(next.has(entry));
    }
    this.chosen = next;
    const row = this.rows[this.current];
    row?.scrollIntoView({ block: 'nearest' });
    if (row) this.box.setAttribute('aria-activedescendant', row.id);
    else this.box.removeAttribute('aria-activedescendant');
    this.options.onSelect();
  }

  private placeOf(event: Event): number {
    return this.rows.findIndex((row) => row.contains(event.target as Node));
  }

  /**
   * Selects the next entry that starts with the typed letters. Repeating one letter steps through
   * its entries.
   */
  private jumpTo(letter: string): void {
    const now = performance.now();
    const text = (now - this.typed.at < 1000 ? this.typed.text : '') + letter.toLowerCase();
    this.typed = { text, at: now };
    const isRepeated = text === letter.toLowerCase().repeat(text.length);
    const beginning = isRepeated ? letter.toLowerCase() : text;
    const start = isRepeated ? this.current + 1 : Math.max(this.current, 0);
    const places = [...this.entries.keys()];
    const inOrder = [...places.slice(start), ...places.slice(0, start)];
    const found = inOrder.find((place) =>
      this.entries[place]?.name.toLowerCase().startsWith(beginning),
    );
    if (found !== undefined) this.select(found);
  }
}
