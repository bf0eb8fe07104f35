import { writeListNumber } from './list-numbers.ts';
import type { FindStyles } from './word-styles.ts';
import { attributeOf, childrenOf, findInside, isOn, type XmlElement } from './xml.ts';

interface List {
  id: string;
  /** Shared with the lists that go on where this one has ended. */
  counter: string;
  levels: Map<number, Level>;
  /** On these levels it doesn't go on, but begins anew. */
  restarts: Set<number>;
}

interface Level {
  start: number;
  format: string;
  /** See `writeListNumber`. */
  pattern: string | undefined;
  /** For example "%1.%2". */
  text: string;
  separator: string;
  /** Whether the numbers of the levels above are written with digits, too. */
  isLegal: boolean;
  /** Counting begins anew after each paragraph above this level. */
  restartsBelow: number;
  /** The style whose paragraphs are on this level. */
  style: string | undefined;
}

/** How far the lists of a text have come. */
export interface Counts {
  numbers: Map<string, number[]>;
  restarted: Set<string>;
}

/**
 * Returns a function that counts a paragraph with these properties, and returns the number before it, such as
 * "2.1 ". Bullets and other paragraphs have none.
 */
export function createNumbering(
  numbering: XmlElement | undefined,
  styles: XmlElement | undefined,
  findStyles: FindStyles,
) {
  const lists = readLists(numbering, styles);
  return (properties: XmlElement | undefined, counts: Counts): string => {
    const chain = findStyles(properties);
    const own = childrenOf(properties, 'numPr')[0];
    const inherited = chain.map((style) => childrenOf(childrenOf(style, 'pPr')[0], 'numPr')[0]);
    // The number 0 takes a paragraph out of the list of its style.
    const list = lists.get(firstValue([own, ...inherited], 'numId') ?? '');
    if (!list) return '';
    const level =
      firstValue([own], 'ilvl') ?? levelOf(chain, list) ?? firstValue(inherited, 'ilvl') ?? 0;
    return count(list, Number(level), counts);
  };
}

function levelOf(styles: XmlElement[], { levels }: List): number | undefined {
  for (const style of styles) {
    const id = attributeOf(style, 'styleId');
    for (const [number, level] of levels) if (level.style === id) return number;
  }
  return undefined;
}

function firstValue(elements: (XmlElement | undefined)[], name: string): string | undefined {
  return elements
    .flatMap((element) => childrenOf(element, name))
    .map((found) => attributeOf(found))[0];
}

function readLists(
  numbering: XmlElement | undefined,
  styles: XmlElement | undefined,
): Map<string, List> {
  const references = new Map(
    childrenOf(numbering, 'num').map((list) => [attributeOf(list, 'numId') ?? '', list]),
  );
  const definitions = new Map(
    childrenOf(numbering, 'abstractNum').map((list) => [attributeOf(list, 'abstractNumId'), list]),
  );
  const definitionOf = (reference: XmlElement | undefined) =>
    definitions.get(firstValue([reference], 'abstractNumId'));

  /** Some definitions only name a style that has the list. */
  function followStyle(definition: XmlElement | undefined): XmlElement | undefined {
    const name = firstValue([definition], 'numStyleLink');
    if (name === undefined) return definition;
    const style = childrenOf(styles, 'style').find(
      (style) => attributeOf(style, 'styleId') === name,
    );
    return definitionOf(references.get(attributeOf(findInside(style, 'numId')) ?? ''));
  }

  return new Map(
    [...references].map(([id, reference]) => {
      const definition = followStyle(definitionOf(reference));
      const counter = attributeOf(definition, 'abstractNumId') ?? '';
      const levels = readLevels(definition);
      const restarts = new Set<number>();
      for (const change of childrenOf(reference, 'lvlOverride')) {
        const number = Number(attributeOf(change, 'ilvl'));
        const level = readLevels(change).get(number) ?? levels.get(number);
        const start = firstValue([change], 'startOverride');
        if (level)
          levels.set(number, start === undefined ? level : { ...level, start: Number(start) });
        if (start !== undefined) restarts.add(number);
      }
      return [id, { id, counter, levels, restarts }];
    }),
  );
}

function readLevels(definition: XmlElement | undefined): Map<number, Level> {
  return new Map(
    childrenOf(definition, 'lvl').map((level) => {
      const number = Number(attributeOf(level, 'ilvl') ?? 0);
      const format = findInside(level, 'numFmt');
      const [legal] = childrenOf(level, 'isLgl');
      const separator = firstValue([level], 'suff') === 'nothing' ? '' : ' ';
      return [
        number,
        {
          start: Number(firstValue([level], 'start') ?? 0),
          format: attributeOf(format) ?? 'decimal',
          pattern: attributeOf(format, 'format'),
          text: firstValue([level], 'lvlText') ?? '',
          separator,
          isLegal: isOn(legal),
          restartsBelow: Number(firstValue([level], 'lvlRestart') ?? number),
          style: firstValue([level], 'pStyle'),
        },
      ];
    }),
  );
}

function count(list: List, place: number, { numbers, restarted }: Counts): string {
  const level = list.levels.get(place);
  if (!level) return '';
  const counted = numbers.get(list.counter) ?? [];
  numbers.set(list.counter, counted);
  // A text may begin below the first level.
  for (let above = 0; above < place; above++) counted[above] ??= list.levels.get(above)?.start ?? 0;
  const restart = `${list.id} ${place}`;
  const isNew = list.restarts.has(place) && !restarted.has(restart);
  restarted.add(restart);
  const last = counted[place];
  counted[place] = isNew || last === undefined ? level.start : last + 1;
  for (const [below, { restartsBelow }] of list.levels) {
    if (below > place && place < restartsBelow) delete counted[below];
  }
  if (level.format === 'bullet') return '';
  const text = level.text.replace(/%(\d)/g, (_, digit: string) => {
    const part = list.levels.get(Number(digit) - 1);
    if (!part || part.format === 'none' || part.format === 'bullet') return '';
    const value = counted[Number(digit) - 1] ?? part.start;
    return writeListNumber(value, level.isLegal ? 'decimal' : part.format, part.pattern);
  });
  return text.trim() && text + level.separator;
}
