import type { ElementHandle } from 'puppeteer-core';

/**
 * Returns a function that tells what was marked before, if a click has moved the mark from something beside the element
 * to the element itself. Many pages show only by a color what is chosen.
 */
export async function watchMark(element: ElementHandle): Promise<() => Promise<string | null>> {
  const watched = await element.evaluateHandle(watchClasses);
  return () =>
    watched
      .evaluate((one) => one.findMoved())
      // The page has gone on to another.
      .catch(() => null);
}

/** Runs in the page, so it can't use anything defined outside. */
function watchClasses(clicked: Element) {
  const most = { levels: 4, items: 200, parts: 10 };
  const before: { around: Element; path: number[]; place: number; items: string[][][] }[] = [];

  const cut = <Item>(list: ArrayLike<Item>, length: number): Item[] =>
    Array.prototype.slice.call(list, 0, length);
  /** Returns the classes of the first parts of each item. */
  const itemsIn = (around: Element) =>
    cut(around.children, most.items).map((item) =>
      [item, ...cut(item.getElementsByTagName('*'), most.parts)].map((part) => [...part.classList]),
    );
  function added(from: string[][] = [], to: string[][] = []): string[] {
    // Some buttons get a part for a moment that shows the click.
    const compared = from.length === to.length ? to : to.slice(0, 1);
    return compared.flatMap((names, part) => names.filter((name) => !from[part]?.includes(name)));
  }

  const root = clicked.getRootNode() as ParentNode & Node;
  const placeOf = (one: Node): number =>
    Array.prototype.indexOf.call(one.parentNode?.children ?? [], one);
  function pathTo(one: Node): number[] {
    return one.parentNode ? [...pathTo(one.parentNode), placeOf(one)] : [];
  }
  /** Some pages draw everything anew after each click. */
  function findAgain(path: number[]): Element | undefined {
    let found: ParentNode | undefined = root;
    for (const place of path) found = found?.children[place];
    return found as Element | undefined;
  }

  function look(): void {
    let one = clicked;
    for (let level = 0; one.parentElement && level < most.levels; level++) {
      const around = one.parentElement;
      // Whatever is larger is no item, but a part of the page.
      if (one.getElementsByTagName('*').length > most.parts) return;
      before.push({ around, path: pathTo(around), place: placeOf(one), items: itemsIn(around) });
      one = around;
    }
  }
  // By then, the mouse and the focus have changed what they change on any button.
  window.addEventListener('click', look, { capture: true, once: true });

  return {
    findMoved(): string | null {
      for (const { around: known, path, place, items } of before) {
        const around = known.isConnected ? known : findAgain(path);
        if (!around) continue;
        const now = itemsIn(around);
        const gained = added(items[place], now[place]);
        const last = items.findIndex(
          (item, index) =>
            index !== place && added(now[index], item).some((name) => gained.includes(name)),
        );
        const item = around.children[last] as HTMLElement | undefined;
        if (item) return item.ariaLabel || item.textContent || item.title;
      }
      return null;
    },
  };
}
