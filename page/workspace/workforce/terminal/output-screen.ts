import { translate } from '#page/foundation/texts/translation.ts';

const SCROLLBACK = 1000;
const PROMPT = 'Quelix:~$ ';
const TAG = '[Quelix]';

const grey = (text: string) => `\x1b[90m${text}\x1b[0m`;
const yellow = (text: string) => `\x1b[33m${text}\x1b[0m`;
const cyan = (text: string) => `\x1b[36m${text}\x1b[0m`;
/** Part of the text itself, because earlier text may not have been drawn yet. */
const RESET = '\x1bc';
const CLEAR_ROW = '\r\x1b[K';
const NEW_ROW = '\r\n';

/** What an agent's commands have written, above a line that the user can type in. Nothing runs there. */
export class OutputScreen {
  private written: string[] = [];
  private input = '';
  private cursor = 0;

  constructor(private readonly write: (text: string) => void) {}

  /** Appends new output, or starts over if the output is a different one. */
  show(lines: string[]): void {
    const { written } = this;
    this.written = lines;
    const last = written.length - 1;
    if (last < 0 || lines[last] !== written[last]) {
      this.redraw(lines);
      return;
    }
    const news = lines.slice(written.length).slice(-SCROLLBACK);
    if (news.length === 0) return;
    const rows = news.map((line) => (isBlank(line) ? '' : tagged(line)) + NEW_ROW).join('');
    this.write(CLEAR_ROW + rows + this.inputRow());
  }

  /** What the keyboard sends: text, or the code of a key. */
  type(text: string): void {
    const { input, cursor } = this;
    switch (text) {
      case '\r':
        this.enter();
        return;
      case '\x7f':
        if (cursor === 0) return;
        this.input = input.slice(0, cursor - 1) + input.slice(cursor);
        this.cursor -= 1;
        break;
      case '\x1b[D':
        this.cursor = Math.max(0, cursor - 1);
        break;
      case '\x1b[C':
        this.cursor = Math.min(input.length, cursor + 1);
        break;
      default:
        // Other keys do nothing here.
        if (/\p{Cc}/u.test(text)) return;
        this.input = input.slice(0, cursor) + text + input.slice(cursor);
        this.cursor += text.length;
        // A long line may have wrapped.
        if (cursor === input.length) {
          this.write(text);
          return;
        }
    }
    this.write(CLEAR_ROW + this.inputRow());
  }

  private redraw(lines: string[]): void {
    this.input = '';
    this.cursor = 0;
    const rows = lines.slice(-SCROLLBACK).filter((line) => !isBlank(line));
    const output = [
      grey(translate('workforce.terminal-previous-output')),
      ...rows.map(tagged),
      grey(translate('workforce.terminal-end-previous-output')),
      '',
      '',
    ];
    this.write(RESET + (lines.length > 0 ? output.join(NEW_ROW) : '') + PROMPT);
  }

  private enter(): void {
    const told = this.input.trim()
      ? [
          grey(translate('workforce.terminal-executed', { command: this.input })),
          yellow(translate('workforce.terminal-not-interactive')),
          '',
        ].join(NEW_ROW)
      : '';
    this.input = '';
    this.cursor = 0;
    this.write(NEW_ROW + told + PROMPT);
  }

  private inputRow(): string {
    const { input, cursor } = this;
    // The terminal knows best how wide the rest is.
    return `${PROMPT}${input.slice(0, cursor)}\x1b7${input.slice(cursor)}\x1b8`;
  }
}

function isBlank(line: string): boolean {
  return line.trim() === '';
}

/** A piece of output may have several lines. */
function tagged(output: string): string {
  const text = output
    .replace(/\r?\n$/, '')
    .replaceAll('\t', '    ')
    .replaceAll('\r', '');
  const lines = text.split('\n').map((line) => `${cyan(TAG)} ${line}`);
  return lines.join(NEW_ROW);
}
