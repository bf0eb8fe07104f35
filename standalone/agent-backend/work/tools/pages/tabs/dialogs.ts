import type { Dialog, Page } from 'puppeteer-core';
import type { Asker } from '../../../../runs/run.ts';
import type { Permissions } from '../../../approvals/permissions.ts';
import type { OutsideWords } from '../../../said/outside-words.ts';
import { changeTools, type Tool, type ToolResult } from '../../tool.ts';
import { approvalToAnswer, approvalToConfirm } from '../asking/questions-about-steps.ts';

/** By this ref, agents answer what a page asks for in a dialog of the browser. */
const PROMPT = 'prompt';

const ANSWERED = 'That was answered. read_page shows the page.';

/** What both `click` and `type_text` are given. */
interface Given {
  ref?: string;
  text?: string;
}

interface Open {
  dialog: Dialog;
  /** The address of its page. */
  page: string;
  goOn: () => void;
}

interface DialogUser {
  permissions: Permissions;
  asker: Asker;
}

/** The browser's own dialogs, with which pages tell or ask something. Until one is answered, nothing else works on its page. */
export class PageDialogs {
  /** Resolves when the open dialog has been answered. */
  private answering: Promise<void> | null = null;
  /** Whether the user has refused a question of a page since the agent last did something there. */
  private hasRefused = false;
  /** One in which a page asks for a text. The agent answers it. */
  private open: Open | null = null;
  /** The action that waits for the answer. Null if the page asks by itself. */
  private action: Promise<ToolResult> | null = null;
  private interrupt: (asked: string) => void = () => {};

  constructor(
    private readonly user: DialogUser,
    private readonly note: (told: string) => void,
  ) {}

  watch(tab: Page): void {
    tab.on('dialog', (dialog) => {
      this.answering = this.respond(dialog, tab.url()).finally(() => {
        this.answering = null;
      });
    });
  }

  /** Whether a page can't be read, because it asks for something. */
  get isAnswering(): boolean {
    return this.answering !== null;
  }

  async untilAnswered(): Promise<void> {
    await this.answering;
  }

  /** Ignores that an action has taken too long if the user had to answer a dialog. */
  async unlessAnswering(action: Promise<unknown>): Promise<void> {
    this.hasRefused = false;
    await action.catch((error) => {
      if (!this.answering) throw error;
      return this.answering;
    });
  }

  private async respond(dialog: Dialog, address: string): Promise<void> {
    const message = dialog.message();
    if (dialog.type() === 'prompt' && !this.hasRefused) return this.ask(dialog, address);
    const isQuestion = dialog.type() === 'confirm' || dialog.type() === 'prompt';
    // Some pages ask until they get what they want.
    const isAgreed = !isQuestion || (!this.hasRefused && (await this.agrees(address, message)));
    if (!isAgreed) this.hasRefused = true;
    const reply = isAgreed ? 'OK' : 'Cancel, because the user refused it';
    this.note(`The page said: "${message}". It was answered with ${reply}.`);
    await (isAgreed ? dialog.accept() : dialog.dismiss()).catch(() => {});
  }

  private agrees(address: string, message: string): Promise<boolean> {
    const { permissions, asker } = this.user;
    return permissions.obtain(approvalToConfirm(address, message), asker).then(
      () => true,
      () => false,
    );
  }

  /** Resolves when the agent has answered. */
  private ask(dialog: Dialog, page: string): Promise<void> {
    return new Promise((goOn) => {
      this.open = { dialog, page, goOn };
      this.interrupt(this.describe());
    });
  }

  /** Returns the same tools. While a page asks for something, they only serve to answer that. */
  answeredBy(tools: Record<string, Tool>, outsideWords: OutsideWords): Record<string, Tool> {
    /** What was asked when the user allowed the answer. */
    const allowed = new WeakMap<object, Dialog>();
    return changeTools(tools, (tool) => ({
      approval: async (input) => {
        const { ref, text } = input as Given;
        if (ref !== PROMPT) {
          this.refuseOthers();
          return (await tool.approval?.(input)) ?? null;
        }
        const { dialog, page } = this.find();
        allowed.set(input as object, dialog);
        return text === undefined
          ? null
          : approvalToAnswer(page, dialog.message(), text, outsideWords);
      },
      isFinal: async (input, opened) =>
        (input as Given).ref === PROMPT || (await tool.isFinal?.(input, opened)) === true,
      use: (input, how) => {
        const { ref, text } = input as Given;
        if (ref !== PROMPT) {
          this.refuseOthers();
          return this.untilAsked(tool.use(input, how));
        }
        const known = allowed.get(input as object);
        if (known && known !== this.find().dialog) this.refuseOthers();
        if (text) outsideWords.send(text);
        return this.answer(text);
      },
    }));
  }

  /** From now on, the user answers the questions of these pages. */
  leave(tabs: Page[]): void {
    for (const tab of tabs) tab.removeAllListeners('dialog');
    // Whoever uses the page next would have to answer first.
    if (this.open) this.answer().catch(() => {});
  }

  private refuseOthers(): void {
    if (this.open) throw new Error(this.describe());
  }

  private find(): Open {
    if (!this.open) throw new Error('The page asks for nothing now.');
    return this.open;
  }

  /** Returns the result of an action, unless the page asks for something first. */
  private untilAsked(action: Promise<ToolResult>): Promise<ToolResult> {
    const ending = action.finally(() => {
      if (this.action === ending) this.action = null;
    });
    this.action = ending;
    const asked = new Promise<string>((resolve) => {
      this.interrupt = resolve;
    });
    return Promise.race([ending, asked]);
  }

  /** Returns the result of the action that has led to the question. Without a text, the dialog is cancelled. */
  private answer(text?: string): Promise<ToolResult> {
    const { dialog, goOn } = this.find();
    this.open = null;
    const result = this.untilAsked(this.action ?? Promise.resolve(ANSWERED));
    const reply = text === undefined ? 'Cancel' : `"${text}"`;
    this.note(`The page asked: "${dialog.message()}". It was answered with ${reply}.`);
    const answering = text === undefined ? dialog.dismiss() : dialog.accept(text);
    // The user may have answered it.
    void answering.catch(() => {}).then(goOn);
    return result;
  }

  private describe(): string {
    const { dialog } = this.find();
    const usual = dialog.defaultValue();
    return `The page asks: "${dialog.message()}"${usual && ` (${usual})`}. Nothing else works there until you answer with type_text and ref "${PROMPT}", or cancel with click and that ref.`;
  }
}
