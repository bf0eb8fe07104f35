import { findAll, hasAny, isItem, isRow, isText, type PageNode, WORD } from './page-node.ts';

/** The sides of what can be a button with only a picture, in pixels. */
export const ICON = { least: 8, most: 64 };
const DAYS_OF_MONTH = 28;
/** Two for the months, and two for the years. */
const MOST_ARROWS = 4;
/** How many parts of the page around an arrow are looked at for the days. */
const MOST_ABOVE_ARROW = 4;
/** Whatever has more of them is no card, but a part of the page. */
const MOST_TEXTS_OF_CARD = 8;

/** Offers what can be clicked beside the days of a month. Returns how many days there are, and what is still in question. */
export function offerArrows(node: PageNode): {
  days: number;
  arrows: { arrow: PageNode; up: number }[];
} {
  const inside = node.children.map(offerArrows);
  const isDay = isText(node) && /^\d\d?$/.test(node.name.trim());
  const days = inside.reduce((sum, part) => sum + part.days, isDay ? 1 : 0);
  const arrows = inside
    .flatMap((part) => part.arrows)
    .map(({ arrow, up }) => ({ arrow, up: up + 1 }))
    .filter(({ up }) => up <= MOST_ABOVE_ARROW);
  if (node.mayBeArrow) arrows.push({ arrow: node, up: 0 });
  if (days < DAYS_OF_MONTH) return { days, arrows };
  // Some calendars also have empty days.
  if (arrows.length <= MOST_ARROWS) for (const { arrow } of arrows) arrow.use = 'button';
  return { days, arrows: [] };
}

/**
 * Many pages listen for clicks without saying that something is a button. If they do so in one place for
 * all of their elements, only the hand tells which of them are meant.
 */
export function offerToClick(
  node: PageNode,
  { isWhole, isSmall, isDoubtful }: { isWhole: boolean; isSmall: boolean; isDoubtful: boolean },
): void {
  const texts = findAll(node, ({ children }) =>
    children.some((child) => isText(child) && WORD.test(child.name)),
  );
  const isCard = isWhole && texts.length <= MOST_TEXTS_OF_CARD && !hasAny(node, isRow);
  // Others, such as a whole list, may do something else for each part.
  const isOne = texts.length < 2 || isItem(node) || isCard;
  if (!isOne || node.role === 'LabelText') return;

  const others = findAll(node, ({ use, role }) => Boolean(use) || role === 'LabelText');
  const hasOthers = others.some(({ use }) => use);
  const taken = new Set(hasOthers ? others.flatMap((one) => findAll(one, () => true)) : []);
  if (showChoice(node, others, taken)) return;
  const canBeBeside = (isWhole || isItem(node)) && !isForOthers(node, others, taken);
  const button = hasOthers ? canBeBeside && texts.find((text) => !taken.has(text)) : node;
  if (!button) return;
  const own = findAll(button, isText).filter((text) => !taken.has(text));
  const name = button.name || own.map((text) => text.name.trim()).join(' ');
  if (!name) {
    node.mayBeArrow = isSmall;
    return;
  }
  Object.assign(button, { name, use: isDoubtful && !isItem(button) ? 'text' : 'button' });
  if (findAll(button, (one) => taken.has(one)).length > 0) {
    for (const text of own) text.isInName = true;
  }
}

/** Returns whether all of it belongs to one list, which shows its choice beside the field that screen readers know. */
function showChoice(node: PageNode, others: PageNode[], taken: Set<PageNode>): boolean {
  const [field, ...more] = others.filter(({ use }) => use);
  if (field?.use !== 'combobox' || more.length > 0 || node.height > ICON.most) return false;
  const texts = findAll(node, isText).filter((text) => !taken.has(text));
  field.value ||= texts.map(({ name }) => name.trim()).join(' ');
  for (const text of texts) text.name = '';
  return true;
}

/** Whether the whole card or row usually does the same as one of the `others` in it. */
function isForOthers(node: PageNode, others: PageNode[], taken: Set<PageNode>): boolean {
  if (others.some(({ use }) => use === 'radio')) return true;
  const [title] = findAll(node, (one) => isText(one) && WORD.test(one.name));
  // In a table, the link in front often leads elsewhere.
  return !isItem(node) && title !== undefined && taken.has(title);
}
