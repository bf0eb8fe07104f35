import type { SerializedAXNode } from 'puppeteer-core';

/** Something on a page, as screen readers know it. */
export interface PageNode extends Omit<SerializedAXNode, 'children'> {
  name: string;
  /** Stays the same as long as the element exists. No other element ever has it. */
  id: string;
  /**
   * What it is to those who can use it, for example "button", or "text" for what doesn't look as if it could be
   * clicked.
   */
  use?: string;
  /** What a list offers to choose from. */
  options?: PageNode[];
  /** What can be chosen in the list that a field has opened. */
  offered?: PageNode[];
  /** The group of an option. */
  group?: string;
  children: PageNode[];
  /** Whether it is part of a line of text. */
  isInline: boolean;
  /** Where it is, from the top of its document, in pixels. */
  top: number;
  height: number;
  /** Whether the text is drawn with a line through it. */
  isStruck: boolean;
  /** Whether the text stands higher than what comes before it. */
  isRaised: boolean;
  /** Whether the text is part of the name of a button around it that holds other things, too. */
  isInName?: boolean;
  /** Whether it stands for a single sign. What others are called may change it. */
  isLoneSign?: boolean;
  /** Whether it is a large picture or a chart without text. */
  isSilentPicture: boolean;
  /** What the page calls the picture on a button without a name. */
  icon?: string;
  /** Whether it can be clicked, but has no name, as between the months of some calendars. */
  mayBeArrow?: boolean;
  /** What stands before a field that has no name. It may change. */
  label?: string;
  /** What stands in a field while it is empty, such as the form of a date. */
  placeholder?: string;
  columns: number;
  rows: number;
}

export const WORD = /[\p{L}\p{N}]/u;

export const isText = ({ role }: Pick<PageNode, 'role'>) => role === 'StaticText';
export const hasText = (node: PageNode) => hasAny(node, isText);
export const saysWord = (node: PageNode) =>
  hasAny(node, ({ name, value = '' }) => WORD.test(`${name}${value}`));

/** The browser guesses which tables only place things side by side. */
export const isRow = ({ role }: PageNode) => role === 'row' || role === 'LayoutTableRow';

const FIELD = /^(textbox|searchbox|combobox|listbox|slider|spinbutton|date|datetime|time|color)$/;

/** Whether something is typed, chosen or set there. */
export const isField = ({ use = '' }: PageNode) => FIELD.test(use);

/** Whether it is a row of a table or list, and no group of them. */
export function isItem(node: PageNode): boolean {
  const isListItem = ({ role }: PageNode) => role === 'listitem';
  return (
    isRow(node) || (isListItem(node) && !node.children.some((child) => hasAny(child, isListItem)))
  );
}

/** Returns the nodes in the order of the page, `node` included. */
export function findAll(node: PageNode, isWanted: (one: PageNode) => boolean): PageNode[] {
  const found = isWanted(node) ? [node] : [];
  return found.concat(node.children.flatMap((child) => findAll(child, isWanted)));
}

/** Like `findAll`, but stops at the first one: whole pages are asked at each level. */
export function hasAny(node: PageNode, isWanted: (one: PageNode) => boolean): boolean {
  return isWanted(node) || node.children.some((child) => hasAny(child, isWanted));
}
