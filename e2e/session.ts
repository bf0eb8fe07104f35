import { expect, type Page } from '@playwright/test';
import type { Script } from '../standalone/agent-backend/work/scripted-work.ts';

/** An agent alone. */
export const WORKER = {
  agent_id: 'w',
  agent_name: 'single_agent',
  process_task_id: 't',
  state: '',
};
const TODO = { id: 't', content: 'Look', active_form: 'Looking', status: 'in_progress' as const };

/** It has begun to work. */
export const AT_WORK: Script['steps'] = [
  { step: 'create_agent', data: { ...WORKER, tools: [] } },
  { step: 'todo_state', data: { agent_id: 'w', todos: [TODO] } },
];

/** What the team of the tests says about its work, in place of a real one. */
export async function scriptNextRun(backend: string, steps: Script['steps']): Promise<void> {
  const answer = await fetch(`${backend}/__control/run`, {
    method: 'POST',
    body: JSON.stringify({ steps }),
  });
  expect(answer.ok).toBe(true);
}

/** What the page has sent to a service since this was started, by method and path. */
export async function sentTo(service: string, name: RegExp): Promise<SentRequest[]> {
  const answer = await fetch(`${service}/__control/requests`);
  const all: SentRequest[] = await answer.json();
  return all.filter(({ method, path }) => name.test(`${method} ${path}`));
}

interface SentRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  body: Record<string, unknown>;
}

const COMPOSER = '[role=textbox][contenteditable=true]';

/** A session, from the first words on, as the user deals with it. */
export class Session {
  constructor(private readonly page: Page) {}

  async begin(): Promise<void> {
    await this.page.getByRole('button', { name: 'New', exact: true }).click();
  }

  async workWithTeam(): Promise<void> {
    await this.page.getByRole('button', { name: 'Single Agent' }).click();
    await expect(this.page.getByRole('button', { name: 'Browser Agent' })).toBeVisible();
  }

  /** What was said stands in the session, wherever the composer has gone meanwhile. */
  async say(text: string): Promise<void> {
    await this.page.locator(COMPOSER).click();
    // Letter by letter, long texts would take seconds.
    await this.page.keyboard.insertText(text);
    await this.page.keyboard.press('Enter');
    const elsewhere = this.page.locator(`:not(${COMPOSER}, ${COMPOSER} *)`);
    await expect(this.page.getByText(text).and(elsewhere).last()).toBeVisible();
  }

  /** What the composer holds already. */
  async send(): Promise<void> {
    await expect(this.page.locator(COMPOSER)).toBeFocused();
    await this.page.keyboard.press('Enter');
  }

  /** From the clipboard. */
  async attach(name: string): Promise<void> {
    await this.page.locator(COMPOSER).evaluate((composer, fileName) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(['Green, black, white'], fileName));
      const paste = { clipboardData, bubbles: true, cancelable: true };
      composer.dispatchEvent(new ClipboardEvent('paste', paste));
    }, name);
    await expect(this.page.getByText(name)).toBeVisible();
  }

  async detach(name: string): Promise<void> {
    await this.page.getByRole('button', { name: `Remove file: ${name}` }).click();
    await expect(this.page.getByText(name)).toBeHidden();
  }

  async expectPlan(...steps: string[]): Promise<void> {
    await this.expectSteps(steps);
    await expect(this.countdown).toBeVisible();
  }

  /** It doesn't start by itself, because a message waits that may be about it. */
  async expectPlanToWait(...steps: string[]): Promise<void> {
    await this.expectSteps(steps);
    await expect(this.countdown).toBeHidden();
    await expect(this.page.getByText('Send now')).toBeInViewport();
  }

  private async expectSteps(steps: string[]): Promise<void> {
    for (const [index, step] of steps.entries()) {
      await expect(this.page.getByRole('textbox', { name: `Task step ${index + 1}` })).toHaveValue(
        step,
      );
    }
  }

  private get countdown() {
    return this.page.getByText(/^Auto-start in \d+s/);
  }

  async expectPlanToBeReadableAtDoubleSize(): Promise<void> {
    const size = this.page.viewportSize() ?? { width: 1280, height: 800 };
    await this.page.setViewportSize({ width: size.width / 2, height: size.height / 2 });
    await expect(this.page.getByRole('textbox', { name: 'Task step 1' })).toBeInViewport({
      ratio: 1,
    });
    await this.page.setViewportSize(size);
  }

  async changeStep(number: number, text: string): Promise<void> {
    await this.page.getByRole('textbox', { name: `Task step ${number}` }).fill(text);
    await this.page.getByRole('button', { name: 'Save' }).click();
  }

  async startPlan(): Promise<void> {
    await this.page.getByRole('button', { name: 'Start now' }).click();
  }

  /** Its request goes back to the composer. */
  async withdrawPlan(request: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Edit', exact: true }).click();
    await this.expectDraft(request);
  }

  async expectDraft(text: string): Promise<void> {
    await expect(this.page.locator(COMPOSER)).toHaveText(text);
  }

  async expectToSee(text: string | RegExp): Promise<void> {
    await expect(this.page.getByText(text).last()).toBeVisible();
  }

  /** One of the answers that an agent offers. */
  async choose(answer: string): Promise<void> {
    await this.page.getByRole('button', { name: answer }).click();
  }

  async approve(): Promise<void> {
    await this.page.getByRole('button', { name: 'Approve once' }).click();
  }

  async allowForTask(question: string): Promise<void> {
    await this.expectToSee(question);
    await this.page.getByRole('button', { name: 'Allow for this task' }).click();
  }

  /** The agents need no model for it. */
  async runCommand(command: string): Promise<void> {
    await this.say(`Run \`${command}\``);
    await this.approve();
    await this.expectToSee(/No model was used/);
  }

  /** Right after a message the first try may be the end of a double click. */
  async pause(): Promise<void> {
    await expect(async () => {
      // It may have been late to say that it did.
      const pause = this.page.getByRole('button', { name: 'Pause', exact: true });
      if (await pause.isVisible()) await pause.click({ timeout: 1000 });
      await expect(this.resumeButton).toBeVisible({ timeout: 1000 });
    }).toPass();
  }

  async resume(): Promise<void> {
    await this.resumeButton.click();
  }

  private get resumeButton() {
    return this.page.getByRole('button', { name: 'Continue' });
  }

  async stop(): Promise<void> {
    await this.stopButton.click();
  }

  /** A task can be stopped earlier, while it is being sent. */
  async expectAtWork(): Promise<void> {
    await expect(this.page.getByRole('button', { name: 'Pause', exact: true })).toBeVisible();
  }

  private get stopButton() {
    return this.page.getByRole('button', { name: 'Stop Task' });
  }

  /** After its task was cut off. */
  async takeUpAgain(): Promise<void> {
    await this.page.getByRole('button', { name: 'Resume' }).click();
  }

  /** From another screen, by its row in the sidebar. */
  async reopen(title: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Workspace', exact: true }).click();
    await this.page.getByRole('listitem').getByRole('button', { name: title }).click();
  }
}
