import type { ElementHandle } from 'puppeteer-core';
import type { PageNode } from '../reading/page-node.ts';

const MOST_OPTIONS = 100;

/** Returns how the model sees and names the options of a list. */
export function labelsOf(options: PageNode[]): string[] {
  const counts = new Map<string, number>();
  for (const { name } of options) counts.set(name, (counts.get(name) ?? 0) + 1);
  return options.map(({ name, group }) =>
    group && counts.get(name) !== 1 ? `${group}: ${name}` : name,
  );
}

/** Chooses options by their labels. `click` is for lists that the page has made itself. */
export async function choose(
  { options = [], multiselectable }: PageNode,
  text: string,
  click: (option: ElementHandle) => Promise<void>,
  note: (told: string) => void,
): Promise<void> {
  const labels = labelsOf(options);
  const chosen = (multiselectable ? text.split('\n') : [text]).map((line) => {
    const wanted = line.trim().toLowerCase();
    const same = labels.find((label) => label.toLowerCase() === wanted);
    const meant = same ?? onlyOneWith(labels, line);
    const found = meant === undefined ? undefined : options[labels.indexOf(meant)];
    if (!found) throw notAnOption(labels, line);
    if (same === undefined) note(`"${line}" was taken to mean "${meant}".`);
    if (found.disabled) throw new Error(`"${line}" can't be chosen now.`);
    return found;
  });
  for (const option of options) {
    const isChosen = chosen.includes(option);
    // Lists for a single choice give up the earlier one themselves.
    if (isChosen === Boolean(option.selected) || !(isChosen || multiselectable)) continue;
    const element = await option.elementHandle();
    const isDone = await element?.evaluate((one, isSelected) => {
      const list = one.closest('select');
      if (!list) return false;
      (one as HTMLOptionElement).selected = isSelected;
      for (const event of ['input', 'change']) {
        list.dispatchEvent(new Event(event, { bubbles: true }));
      }
      return true;
    }, isChosen);
    if (element && !isDone) await click(element);
  }
}

/** Returns the option that contains the text as whole words if there is exactly one. */
export function onlyOneWith(labels: string[], text: string): string | undefined {
  const words = text.trim().replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const pattern = new RegExp(`(?<![\\p{L}\\p{M}\\p{N}])${words}(?![\\p{L}\\p{M}\\p{N}])`, 'iu');
  const [only, ...others] = words ? labels.filter((label) => pattern.test(label)) : [];
  return others.length === 0 ? only : undefined;
}

/** Names the options, or those that are similar if there are many. */
export function notAnOption(labels: string[], text: string): Error {
  if (labels.length === 0) return new Error(`The list has nothing that is called "${text}".`);
  const words = text
    .toLowerCase()
    .split(/\W+/)
    .filter((word) => word.length > 2);
  const similar = labels.filter((label) =>
    words.some((word) => label.toLowerCase().includes(word)),
  );
  const shown = labels.length > MOST_OPTIONS && similar.length > 0 ? similar : labels;
  return new Error(
    `"${text}" isn't one of the options: ${shown.slice(0, MOST_OPTIONS).join('; ')}`,
  );
}
