/*
 * Shows one folder at a time inside a dialog and lets the user move on by mouse, keys or a typed
 * path. Each move goes through `open`, which asks the host for a listing and hands it to `fill`.
 * That replaces the path, the places and the rows together and ends in `select`, which reports the
 * selection through `onSelect`. What choosing means is left to the owner, who hears of it through
 * `onChoose`. Until `start` or `open` has succeeded once, there is no listing to go up from or to
 * make a folder in.
 */
import type { DrawnLayerHost, FolderListing } from './contract.ts';
import type { Dialog } from './dialog.ts';
import { element, icon } from './element.ts';
import { texts } from './texts.ts';

type Entry = FolderListing['entries'][number];

interface FolderViewOptions {
  showFiles: boolean;
  /**
   * Also called after each listing is filled in, with undefined when nothing in it is selected.
   */
  onSelect(entry: Entry | undefined): void;
  /** Called when Enter is pressed and no folder is selected. */
  onChoose(): void;
}

/** What both folder dialogs share: the places, the path and the contents of a folder. */
export class FolderView {
  readonly message = element('p', { class: 'message', role: 'alert' });
  readonly newFolder: HTMLButtonElement;
  /**
   * The last folder that could be shown; a failed `open` leaves it as it was.
   */
  listing: FolderListing | undefined;
  selected: Entry | undefined;

  private readonly dialog: Dialog<string | null>;
  private readonly host: DrawnLayerHost;
  private readonly options: FolderViewOptions;
  private readonly up: HTMLButtonElement;
  private readonly path = element('input', { 'aria-label': texts.path, spellcheck: 'false' });
  private readonly places = element('nav', { 'aria-label': texts.places });
  private readonly list = element('div', {
    class: 'list',
    role: 'listbox',
    tabindex: '0',
    'aria-label': texts.content,
  });
  /**
   * Parallel to `rows`: the row at an index shows the entry at that index, so both are replaced
   * together.
   */
  private entries: Entry[] = [];
  private rows: HTMLElement[] = [];
  /** The input for a new folder's name, while it is shown. */
  private naming: HTMLInputElement | undefined;
  private typed = { text: '', at: 0 };
  /**
   * The number of the latest `open`, by which answers to earlier ones are recognised.
   */
  private request = 0;

  constructor(dialog: Dialog<string | null>, host: DrawnLayerHost, options: FolderViewOptions) {
    this.dialog = dialog;
    this.host = host;
    this.options = options;
    this.up = dialog.button(icon('up'), () => this.openParent(), {
      'aria-label': texts.parentFolder,
      title: texts.parentFolder,
    });
    this.newFolder = dialog.button(texts.newFolder, () => this.nameFolder());
    dialog.form.append(
      element('div', { class: 'path' }, this.up, this.path),
      element('div', { class: 'browse' }, this.places, this.list),
      this.message,
    );
    this.list.addEventListener('mousedown', (event) => this.select(this.entryAt(event)));
    this.list.addEventListener('dblclick', (event) => {
      // The mouse press before it has already selected the entry, so only a double click beside
      // the rows has to be kept out.
      if (this.entryAt(event)) this.openSelected();
    });
    dialog.form.addEventListener('keydown', (event) => this.onKey(event));
  }

  focus(): void {
    this.list.focus();
  }

  showError(error: unknown): void {
    this.message.textContent = error instanceof Error ? error.message : String(error);
  }

  /** Falls back to the home folder, with a message, when the given folder can't be shown. */
  async start(folder?: string): Promise<void> {
    if (!(await this.open(folder)) && folder) {
      // Read before the home folder is opened, because `fill` empties the message.
      const reason = this.message.textContent;
      await this.open();
      this.showError(reason);
    }
  }

  async open(path?: string, selected?: string): Promise<boolean> {
    const request = ++this.request;
    try {
      const listing = await this.host.listFolder(path);
      // The user has moved on in the meantime.
      if (request !== this.request) return false;
      this.fill(listing, selected);
      return true;
    } catch (error) {
      // With two calls under way, numbered 1 and 2, a late failure of 1 must not put its message
      // over the folder that 2 shows.
      if (request === this.request) this.showError(error);
      return false;
    }
  }

  /**
   * Applies a path or name that was typed but not confirmed with Enter. Returns false when that
   * fails.
   */
  async applyTyping(): Promise<boolean> {
    if (this.naming) return this.makeFolder(this.naming.value);
    const path = this.path.value.trim();
    // An empty or unchanged path counts as applied, without asking the host again.
    return path === '' || path === this.listing?.path || (await this.open(path));
  }

  private fill(listing: FolderListing, selected?: string): void {
    this.listing = listing;
    this.naming = undefined;
    this.message.textContent = '';
    this.path.value = listing.path;
    this.up.disabled = !listing.parent;
    this.places.replaceChildren(
      ...listing.places.map(({ name, path }) =>
        this.dialog.button(name, () => void this.open(path), {
          title: path,
          ...(path === listing.path && { 'aria-current': 'true' }),
        }),
      ),
    );

    const { showFiles } = this.options;
    this.entries = listing.entries.filter((entry) => showFiles || entry.isFolder);
    this.rows = this.entries.map(({ name, isFolder }, index) =>
      element(
        'div',
        { id: `row${index}`, role: 'option', title: name },
        icon(isFolder ? 'folder' : 'file'),
        element('span', {}, name),
      ),
    );
    const nothing = showFiles ? texts.emptyFolder : texts.noFolders;
    this.list.replaceChildren(
      ...(this.rows.length > 0 ? this.rows : [element('p', { class: 'empty' }, nothing)]),
    );
    this.list.scrollTop = 0;
    // Runs even when nothing matches: `selected` would otherwise still hold an entry of the
    // previous folder.
    this.select(this.entries.find(({ path }) => path === selected));
  }

  private select(entry: Entry | undefined): void {
    this.selected = entry;
    this.list.removeAttribute('aria-activedescendant');
    this.rows.forEach((row, index) => {
      // Compares the objects themselves, so only an entry of the current listing can match;
      // undefined clears every row.
      const isSelected = this.entries[index] === entry;
      row.ariaSelected = String(isSelected);
      if (!isSelected) return;
      row.scrollIntoView({ block: 'nearest' });
      this.list.setAttribute('aria-activedescendant', row.id);
    });
    this.options.onSelect(entry);
  }

  private entryAt(event: Event): Entry | undefined {
    // Beside the rows the index is -1, which gives undefined and so clears the selection.
    return this.entries[this.rows.findIndex((row) => row.contains(event.target as Node))];
  }

  private openSelected(): void {
    if (this.selected?.isFolder) void this.open(this.selected.path);
    else this.options.onChoose();
  }

  private openParent(): void {
    // Passes on the folder being left, so that it is selected among its parent's entries.
    if (this.listing?.parent) void this.open(this.listing.parent, this.listing.path);
    this.list.focus();
  }

  private nameFolder(): void {
    // Pressing the button again keeps the input and the name typed so far.
    this.naming ??= element('input', { 'aria-label': texts.newFolder, spellcheck: 'false' });
    this.naming.value ||= texts.newFolder;
    this.list.prepend(element('div', { class: 'naming' }, icon('folder'), this.naming));
    this.list.querySelector('.empty')?.remove();
    this.list.scrollTop = 0;
    this.naming.select();
  }

  private async makeFolder(name: string): Promise<boolean> {
    if (!this.listing) return false;
    try {
      const path = await this.host.makeFolder(this.listing.path, name.trim());
      // The input has to give up the focus first, since `fill` takes it out of the page. When
      // making the folder fails, it stays, and the name can be corrected.
      this.list.focus();
      return await this.open(path);
    } catch (error) {
      this.showError(error);
      return false;
    }
  }

  private onKey(event: KeyboardEvent): void {
    // Enter may only confirm a composed character here, not choose a folder.
    if (event.isComposing) return;
    if (event.altKey && event.key === 'ArrowUp') {
      event.preventDefault();
      this.openParent();
    } else if (event.target === this.naming) {
      this.onNamingKey(event);
    } else if (event.target === this.path && event.key === 'Enter') {
      event.preventDefault();
      // A first Enter opens the typed path; once it is the one shown, Enter chooses.
      if (this.path.value.trim() === this.listing?.path) this.options.onChoose();
      else void this.applyTyping();
    } else if (event.target === this.list && !event.ctrlKey && !event.metaKey && !event.altKey) {
      this.onListKey(event);
    }
  }

  private onNamingKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') {
      event.preventDefault();
      void this.applyTyping();
    } else if (event.key === 'Escape') {
      // Cancels only the new folder, not the dialog.
      event.preventDefault();
      // Filling in the same listing again removes the input without asking the host.
      if (this.listing) this.fill(this.listing);
      this.list.focus();
    }
  }

  private onListKey(event: KeyboardEvent): void {
    const { key } = event;
    const last = this.entries.length - 1;
    const place = this.selected ? this.entries.indexOf(this.selected) : -1;
    // One row less than fits, so that a row of the old page stays in view: 300 pixels with rows of
    // 28 hold 10, which makes a step of 9.
    const page = Math.floor(this.list.clientHeight / (this.rows[0]?.offsetHeight ?? 1)) - 1;
    const goTo: Record<string, number> = {
      ArrowDown: place + 1,
      ArrowUp: place - 1,
      PageDown: place + page,
      PageUp: place - page,
      Home: 0,
      End: last,
    };
    const wanted = goTo[key];
    // Stops at both ends. Without a selection `place` is -1, so ArrowDown gives 0, and ArrowUp
    // gives -2, raised to 0. In an empty folder `last` is -1, and nothing is selected.
    if (wanted !== undefined) this.select(this.entries[Math.min(Math.max(wanted, 0), last)]);
    else if (key === 'Enter') this.openSelected();
    else if (key === 'Backspace') this.openParent();
    else if (key.length === 1) this.jumpTo(key);
    else return;
    event.preventDefault();
  }

  /**
   * Selects the next entry that starts with the typed letters. Repeating one letter steps through
   * its entries.
   */
  private jumpTo(letter: string): void {
    const now = performance.now();
    const text = (now - this.typed.at < 1000 ? this.typed.text : '') + letter.toLowerCase();
    this.typed = { text, at: now };
    // True for a single letter as well. "d" and "dd" both look for "d" after the selected entry,
    // while "do" looks for "do" from the selected entry on, which keeps it if it still fits.
    const isRepeated = text === letter.toLowerCase().repeat(text.length);
    const beginning = isRepeated ? letter.toLowerCase() : text;
    const place = this.selected ? this.entries.indexOf(this.selected) : -1;
    const start = isRepeated ? place + 1 : Math.max(place, 0);
    // Entries before the start come last, so the search goes on from the top.
    const inOrder = [...this.entries.slice(start), ...this.entries.slice(0, start)];
    const found = inOrder.find(({ name }) => name.toLowerCase().startsWith(beginning));
    if (found) this.select(found);
  }
}
