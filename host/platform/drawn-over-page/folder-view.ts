import { texts } from '#host/texts/index.ts';
import type { DrawnLayerHost, FolderListing } from './contract.ts';
import type { Dialog } from './dialog.ts';
import { element, icon } from './element.ts';
import { type Entry, EntryList } from './entry-list.ts';

interface FolderViewOptions {
  /** Which files are shown beside the folders. None when absent. */
  showsFile?(name: string): boolean;
  /** Lets the user select several files. */
  multiple?: boolean;
  onSelect(selected: Entry[]): void;
  /** Enter was pressed, or an entry was double-clicked, and no folder is selected. */
  onChoose(): void;
}

/** What all file dialogs share: the places, the path and the contents of a folder. */
export class FolderView {
  readonly message = element('p', { class: 'message', role: 'alert' });
  readonly newFolder: HTMLButtonElement;
  listing: FolderListing | undefined;

  private readonly up: HTMLButtonElement;
  private readonly path = element('input', { 'aria-label': texts.path, spellcheck: 'false' });
  private readonly places = element('nav', { 'aria-label': texts.places });
  private readonly list: EntryList;
  /** The input for a new folder's name, while it is shown. */
  private naming: HTMLInputElement | undefined;
  private request = 0;

  constructor(
    private readonly dialog: Pick<Dialog<never>, 'button' | 'form'>,
    private readonly host: DrawnLayerHost,
    private readonly options: FolderViewOptions,
  ) {
    this.up = dialog.button(icon('up'), () => this.openParent(), {
      'aria-label': texts.parentFolder,
      title: texts.parentFolder,
    });
    this.newFolder = dialog.button(texts.newFolder, () => this.nameFolder());
    this.list = new EntryList({
      multiple: options.multiple,
      emptyText: options.showsFile ? texts.emptyFolder : texts.noFolders,
      onSelect: () => options.onSelect(this.selected),
      onOpen: () => this.openSelected(),
    });
    dialog.form.append(
      element('div', { class: 'path' }, this.up, this.path),
      element('div', { class: 'browse' }, this.places, this.list.box),
      this.message,
    );
    dialog.form.addEventListener('keydown', (event) => this.onKey(event));
  }

  get selected(): Entry[] {
    return this.list.selected;
  }

  focus(): void {
    this.list.box.focus();
  }

  showError(error: unknown): void {
    this.message.textContent = error instanceof Error ? error.message : String(error);
  }

  /** Falls back to the home folder, with a message, when the given folder can't be shown. */
  async start(folder?: string): Promise<void> {
    if (!(await this.open(folder)) && folder) {
      const reason = this.message.textContent;
      await this.open();
      this.showError(reason);
    }
  }

  async open(path?: string, selected?: string): Promise<boolean> {
    const request = ++this.request;
    const written = this.path.value;
    try {
      const listing = await this.host.listFolder(path, this.options.showsFile !== undefined);
      // The user has moved on in the meantime.
      if (request !== this.request) return false;
      this.fill(listing, selected);
      // Don't overwrite a path that the user has begun to type.
      if (this.path.value === written) this.path.value = listing.path;
      return true;
    } catch (error) {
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
    return path === '' || path === this.listing?.path || (await this.open(path));
  }

  openSelected(): void {
    const [entry] = this.selected;
    if (entry?.isFolder) void this.open(entry.path);
    else this.options.onChoose();
  }

  private fill(listing: FolderListing, selected = listing.file): void {
    this.listing = listing;
    this.naming = undefined;
    this.message.textContent = '';
    this.up.disabled = !listing.parent;
    this.places.replaceChildren(
      ...listing.places.map(({ name, path }) =>
        this.dialog.button(name, () => void this.open(path), {
          title: path,
          ...(path === listing.path && { 'aria-current': 'true' }),
        }),
      ),
    );
    const isShown = ({ name, path, isFolder }: Entry) =>
      isFolder || path === listing.file || this.options.showsFile?.(name);
    this.list.show(listing.entries.filter(isShown), selected);
  }

  private openParent(): void {
    if (this.listing?.parent) void this.open(this.listing.parent, this.listing.path);
    this.focus();
  }

  private nameFolder(): void {
    this.naming ??= element('input', { 'aria-label': texts.newFolder, spellcheck: 'false' });
    this.naming.value ||= texts.newFolder;
    this.list.box.prepend(element('div', { class: 'naming' }, icon('folder'), this.naming));
    this.list.box.querySelector('.empty')?.remove();
    this.list.box.scrollTop = 0;
    this.naming.select();
  }

  private async makeFolder(name: string): Promise<boolean> {
    if (!this.listing) return false;
    try {
      const path = await this.host.makeFolder(this.listing.path, name.trim());
      this.focus();
      return await this.open(path);
    } catch (error) {
      this.showError(error);
      return false;
    }
  }

  private onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.altKey && event.key === 'ArrowUp') {
      event.preventDefault();
      this.openParent();
    } else if (event.target === this.naming) {
      this.onNamingKey(event);
    } else if (event.target === this.path && event.key === 'Enter') {
      event.preventDefault();
      void this.confirmPath();
    } else if (event.target === this.list.box) {
      this.onListKey(event);
    }
  }

  private async confirmPath(): Promise<void> {
    const isOpen = this.path.value.trim() === this.listing?.path;
    if (!isOpen && !(await this.applyTyping())) return;
    // The path of a file says all that there is to choose.
    if (isOpen || this.listing?.file) this.options.onChoose();
    else this.focus();
  }

  private onNamingKey(event: KeyboardEvent): void {
    if (event.key === 'Enter') {
      event.preventDefault();
      void this.applyTyping();
    } else if (event.key === 'Escape') {
      // Cancels only the new folder, not the dialog.
      event.preventDefault();
      if (this.listing) this.fill(this.listing);
      this.focus();
    }
  }

  private onListKey(event: KeyboardEvent): void {
    if (event.key === 'Backspace') this.openParent();
    else if (/^[/\\~]$/.test(event.key)) this.beginPath(event.key);
    else if (!this.list.takeKey(event)) return;
    event.preventDefault();
  }

  /** No name starts like this: the user is typing a path. */
  private beginPath(text: string): void {
    this.path.value = text;
    this.path.focus();
    this.path.setSelectionRange(text.length, text.length);
  }
}
