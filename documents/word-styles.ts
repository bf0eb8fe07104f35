/*
 * Style chains are resolved here, from the named style to its bases, and used to write strikes
 * from styles into the runs themselves. Later readers then need to look only at a run's own
 * properties. `strikeByStyles` changes the tree it is given.
 */
import { attributeOf, childrenOf, isOn, type XmlElement } from './xml.ts';

/** Finds the style that the properties of a paragraph or a run name, and then those on which it is based. */
export type FindStyles = (properties: XmlElement | undefined) => XmlElement[];

export function createStyleFinder(styles: XmlElement | undefined): FindStyles {
  const all = childrenOf(styles, 'style');
  const byId = new Map(all.map((style) => [attributeOf(style, 'styleId'), style]));
  // Applies only where no style is named. A name without a matching style gives an empty chain
  // instead.
  const usual = all.find(
    (style) =>
      attributeOf(style, 'type') === 'paragraph' &&
      /^(1|true|on)$/.test(attributeOf(style, 'default') ?? ''),
  );
  return (properties) => {
    const found = new Set<XmlElement>();
    const named = properties?.children.find(({ name }) => name === 'pStyle' || name === 'rStyle');
    let style = named ? byId.get(attributeOf(named)) : usual;
    // The set keeps the order from nearest to most basic, and ends the loop if styles are based on
    // each other in a circle.
    while (style && !found.has(style)) {
      found.add(style);
      const [base] = childrenOf(style, 'basedOn');
      style = base && byId.get(attributeOf(base));
    }
    return [...found];
  };
}

/** Strikes out the runs whose styles do so. */
export function strikeByStyles(root: XmlElement, findStyles: FindStyles): void {
  // The nearest style with a strike setting decides, so one that turns it off beats a base that
  // turns it on.
  const isStruckBy = (properties: XmlElement | undefined) =>
    isOn(findStyles(properties).flatMap((style) => strikesOf(childrenOf(style, 'rPr')[0]))[0]);

  function visit(element: XmlElement, isParagraphStruck: boolean): void {
    // A paragraph inside another, as in a text box, goes by its own style.
    const isStruck =
      element.name === 'p' ? isStruckBy(childrenOf(element, 'pPr')[0]) : isParagraphStruck;
    if (element.name === 'r') strikeRun(element, isStruck);
    for (const child of element.children) visit(child, isStruck);
  }

  function strikeRun(run: XmlElement, isParagraphStruck: boolean): void {
    const [properties] = childrenOf(run, 'rPr');
    // A run's own setting wins, even if it says off.
    if (strikesOf(properties).length > 0) return;
    const hasStyle = childrenOf(properties, 'rStyle').length > 0;
    // In a struck paragraph, such a style takes the line away again.
    if ((hasStyle && isStruckBy(properties)) === isParagraphStruck) return;
    const add = (parent: XmlElement, name: string) => {
      const tag = run.tag.slice(0, -1) + name;
      const added: XmlElement = { name, tag, attributes: {}, children: [], text: '' };
      parent.children.unshift(added);
      return added;
    };
    add(properties ?? add(run, 'rPr'), 'strike');
  }

  visit(root, false);
}

const strikesOf = (looks: XmlElement | undefined) => [
  ...childrenOf(looks, 'strike'),
  ...childrenOf(looks, 'dstrike'),
];
