import type { ElementHandle } from 'puppeteer-core';
import { fill } from './typing.ts';

/** Returns the boxes for the characters of a code if the field is the first of exactly so many in one group. */
export async function boxesFor(field: ElementHandle, code: string): Promise<ElementHandle[]> {
  const boxes = await field.evaluateHandle((first, length) => {
    // The first can also take the whole code, as browsers fill it in.
    const isBox = (one: Element) =>
      one.matches('input[maxlength="1"]:not(:disabled, :read-only)') ||
      (one === first && one.matches(`input[maxlength="${length}"]:not(:disabled, :read-only)`));
    let group = length > 1 && isBox(first) ? first.parentElement : null;
    let found: Element[] = [];
    while (group && found.length < length) {
      found = [...group.querySelectorAll('input:not([type=hidden]), select, textarea')];
      group = group.parentElement;
    }
    const isCode = found.length === length && found[0] === first && found.every(isBox);
    return isCode ? found : [];
  }, Array.from(code).length);
  const all = await boxes.getProperties();
  return [...all.values()].flatMap((one) => (one.asElement() as ElementHandle | null) ?? []);
}

/** Types a code, one character into each box. */
export async function fillInCode(boxes: ElementHandle[], code: string): Promise<void> {
  const characters = Array.from(code);
  for (const [index, box] of boxes.entries()) await fill(box, characters[index] ?? '');
}
