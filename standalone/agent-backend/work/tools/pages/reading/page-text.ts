import { onOneLine, shortLine } from '../../shorten.ts';
import { labelsOf } from '../using/browser-lists.ts';
import { isRow, isText, type PageNode } from './page-node.ts';
import { HIDDEN_UPLOAD } from './page-tree.ts';
import { asDrawn, DRAWN, joinStruck, nameAsDrawn } from './struck-and-raised.ts';
import { TableRows, withoutColumns } from './tables.ts';

const MOST_OPTIONS = 40;
const SILENT_PICTURE = '[picture without text]';

/**
 * Returns the page's text line by line, with the ref of all that can be used. `aboutFiles` stands at each
 * field for them.
 */
export function describePage(
  tree: PageNode,
  refs: Map<PageNode, string>,
  aboutFiles: string,
): string {
  return new Description(refs, aboutFiles).addAll(tree.children).end().join('\n');
}

class Description {
  private readonly lines: string[] = [];
  /** The line that isn't complete yet. */
  private text = '';
  /** The name in the last line. Its label often follows, and says the same. */
  private lastName = '';
  /** Whether text that follows belongs to the last line. */
  private isOpen = false;
  private readonly rows = new TableRows();

  constructor(
    private readonly refs: Map<PageNode, string>,
    private readonly aboutFiles: string,
    /** Whether the name of a button around has been told. */
    private readonly isNamed = false,
  ) {}

  addAll(nodes: PageNode[]): this {
    for (const node of nodes) this.add(node);
    return this;
  }

  end(): string[] {
    // Code keeps its indentation.
    const text = joinStruck(this.text).replace(/^\s*\n|^ (?! )|\s+$/g, '');
    if (isSame(text, this.lastName)) this.hearLabel(text.trim());
    else if (text.trim()) this.push(this.isOpen ? `${this.lines.pop()} ${text}` : text);
    this.text = '';
    this.isOpen = false;
    return this.lines;
  }

  private push(line: string, name = ''): void {
    this.lines.push(line);
    this.lastName = name;
  }

  /** Only the label of a field may show that something in its name is struck out or raised. */
  private hearLabel(label: string): void {
    if (!DRAWN.test(label)) return;
    const line = this.lines.pop() ?? '';
    this.lines.push(line.replace(`"${this.lastName}"`, () => `"${label}"`));
  }

  private add(node: PageNode): void {
    const { role, name, children } = node;
    const ref = this.refs.get(node);
    if (this.isNamed && node.isInName) return;
    if (ref && node.use === 'text') this.addText(node, ref);
    else if (isText(node)) {
      const text = asDrawn(node);
      this.text += this.text.endsWith(' ') ? text.replace(/^ /, '') : text;
    } else if (node.isSilentPicture) this.addPicture();
    else if (role === 'ListMarker') this.text += /\w/.test(name) ? name : '';
    else if (role === HIDDEN_UPLOAD) this.addHiddenUpload(node);
    else if (ref && !isRow(node)) this.addUsable(node, ref);
    else if (node.isInline) {
      if (children.length > 0) this.addAll(children);
      else if (name) this.text += ` ${name} `;
    } else {
      this.end();
      this.addBlock(node);
      this.end();
    }
  }

  /** Adds the ref of a text that may be clicked, but doesn't look so, after it. */
  private addText(node: PageNode, ref: string): void {
    const { isInline, children } = node;
    if (!isInline) {
      this.end();
      this.addBlock(node);
      this.end();
      this.push(`${this.lines.pop() ?? ''} [${ref}]`);
      return;
    }
    this.addAll(children);
    this.text = `${this.text.trimEnd()} [${ref}] `;
  }

  /** Pictures that follow each other, such as the tiles of a map, are one. */
  private addPicture(): void {
    this.end();
    if (this.lines.at(-1) !== SILENT_PICTURE) this.push(SILENT_PICTURE);
  }

  private addHiddenUpload({ name, required }: PageNode): void {
    this.end();
    const about = `${name && ` "${name}"`}${required ? ' required' : ''}`;
    this.push(`upload${about} (${this.aboutFiles})`);
  }

  private addUsable(node: PageNode, ref: string): void {
    const { use, isInline, value = '', icon, placeholder, description = '' } = node;
    const before = this.text.trim();
    const own = nameAsDrawn(node);
    const last = this.lines.at(-1);
    const isLabel = (text?: string) => isSame(text, own) && !text?.startsWith('\n#');
    const name = [before, last].find(isLabel)?.trim() ?? own;
    const aboutFiles = use === 'upload' ? ` (${this.aboutFiles})` : '';
    // The number of a seat may have its kind beside it.
    const told = placeholder || (/\p{L}/u.test(name) ? '' : description);
    const more = icon || (says(name, told) ? '' : told);
    const hint = more && ` (${shortLine(more)})`;
    const line = `[${ref}] ${use} "${name}"${hint}${stateOf(node)}${aboutFiles}`;
    const inside = this.linesIn(node, true).filter(
      (one) => !says(`${name} ${value}`, one) && !(name && one === SILENT_PICTURE),
    );
    // What can be used stays beside the text that it is about, unless that is its label.
    if (isInline && before && before !== name && inside.length === 0) {
      this.text = `${this.text.trimEnd()} ${line} `;
      return;
    }
    if (before === name) this.text = '';
    this.end();
    if (this.lines.at(-1)?.trim() === name) this.lines.pop();
    this.push(line, name);
    this.lines.push(...inside);
    this.isOpen = isInline && inside.length === 0;
  }

  private addBlock(node: PageNode): void {
    const { role, children } = node;
    const name = nameAsDrawn(node);
    if (isRow(node) && this.addRow(node)) return;
    if (!name && !/table|grid/i.test(role)) {
      this.addAll(children);
      return;
    }
    const inside = this.linesIn(node);
    if (role === 'heading') {
      const more = inside.filter((line) => !says(name, line));
      const isLink = more.length === 1 && more[0]?.includes(`"${name}"`);
      this.push(`\n# ${isLink ? more.pop() : name}`);
      this.lines.push(...more);
    } else {
      const text = inside.join(' ');
      // Most names are made of what is inside, or say it in more words.
      if (!says(text, name)) this.push(name);
      if (!says(name, text) || says(text, name)) this.lines.push(...inside);
    }
  }

  private linesIn({ children }: PageNode, isNamed = this.isNamed): string[] {
    return new Description(this.refs, this.aboutFiles, isNamed).addAll(children).end();
  }

  /** Adds a row of a table in one line, if it is one. */
  private addRow(row: PageNode): boolean {
    const line = this.rows.lineOf(row, this.refs.get(row), (cell) => this.textOfCell(cell));
    if (line) this.push(line);
    return line !== null;
  }

  private textOfCell(cell: PageNode): string {
    const ref = this.refs.get(cell);
    const text = this.linesIn(cell)
      .map((line) => flat(withoutColumns(line)))
      .join('; ');
    return ref ? `[${ref}] ${text || (cell.icon ? `(${shortLine(cell.icon)})` : '')}` : text;
  }
}

const flat = (text: string) => onOneLine(text.replace(/^\n# /, ''));
/** Names have spaces between parts that stand close together on the page. */
const letters = (text: string) => flat(text).replace(/ |~~/g, '').normalize('NFKC');
const isSame = (text = '', name = '') => Boolean(text.trim()) && letters(text) === letters(name);
const says = (text: string, part: string) => letters(text).includes(letters(part));

function stateOf(node: PageNode): string {
  const {
    value,
    options,
    offered = options,
    checked,
    pressed,
    selected,
    expanded,
    url,
    use,
  } = node;
  const chosen = options?.filter((option) => option.selected).map((option) => option.name);
  const text = use === 'upload' ? '' : (chosen?.join('; ') ?? value);
  const shown = String(text ?? '').trim();
  const states = [
    shown && `= "${shown}"`,
    use === 'slider' &&
      node.valuemax !== undefined &&
      `(${node.valuemin ?? 0} to ${node.valuemax})`,
    checked !== undefined && (checked ? 'checked' : 'not checked'),
    pressed && 'pressed',
    selected && 'selected',
    !options && expanded !== undefined && (expanded ? 'open' : 'closed'),
    node.disabled && 'disabled',
    // Only some fields tell that they are required.
    (node.required || (node.invalid && !shown)) && 'required',
    node.invalid && shown && 'invalid',
    offered && listOptions(node, offered),
    url && `→ ${url}`,
  ];
  return states
    .filter(Boolean)
    .map((state) => ` ${state}`)
    .join('');
}

function listOptions({ multiselectable }: PageNode, options: PageNode[]): string {
  const labels = labelsOf(options).map((label, index) =>
    options[index]?.disabled ? `${label} (disabled)` : label,
  );
  const rest = labels.length - MOST_OPTIONS;
  const shown = [...labels.slice(0, MOST_OPTIONS), ...(rest > 0 ? [`… ${rest} more`] : [])];
  return `(${multiselectable ? 'choose any, one a line: ' : ''}${shown.join('; ')})`;
}
