/*
 * Compares translated tables with the English one, key by key and mark by mark, and checks the
 * English table against itself. `flatten` turns nested records into full keys, `neededKeys` works
 * out which of them a language must have, and `findFaults` lists what is missing, unknown or
 * different as lines of text. The last group runs the same check on small made-up tables, to show
 * that it notices each kind of fault.
 */
import { describe, expect, test } from 'vitest';
import { english, loadTranslations, TRANSLATED_LOCALES } from './index.ts';
import type { TextRecord } from './translation-table.ts';

/** Every text by its full key. */
function flatten(record: TextRecord, prefix = ''): Map<string, string> {
  // A nested record hands its own entries up with the longer prefix: `{ chat: { note: 'x' } }`
  // gives `chat.note` with the text `x`.
  return new Map(
    Object.entries(record).flatMap(([key, value]) =>
      typeof value === 'string'
        ? [[prefix + key, value] as const]
        : [...flatten(value, `${prefix}${key}.`)],
    ),
  );
}

const ENGLISH = flatten(english);
const COUNTED = /_(zero|one|two|few|many|other)$/;

/** Keys that a language needs for the English ones: a counted text has a form for each category. */
function neededKeys(locale: string, englishTexts: Map<string, string>): string[] {
  const categories = new Intl.PluralRules(locale).resolvedOptions().pluralCategories;
  // From `files_one` and `files_other`, Russian needs the forms one, few, many and other, but
  // Japanese just `files_other`.
  return [...englishTexts.keys()].flatMap((key) => {
    if (!COUNTED.test(key)) return key;
    // `_other` stands for its whole group; the remaining English forms would ask for the same keys
    // again.
    if (!key.endsWith('_other')) return [];
    return categories.map((category) => key.replace(COUNTED, `_${category}`));
  });
}

/**
 * Sorted, since another language may need the same marks in another order. A text without a match
 * gives an empty string.
 */
function marks(text: string, pattern: RegExp): string {
  return (text.match(pattern) ?? []).sort().join(' ');
}

/**
 * For the edges, everything from the first to the last visible character shrinks to one dot, so '
 * of {{size}}' becomes ' ·'. An empty translation has no dot and therefore differs too.
 */
const MUST_AGREE: [what: string, of: (text: string, isCounted: boolean) => string][] = [
  [
    'placeholders',
    // "One file" needs no number.
    (text, isCounted) =>
      marks(text, isCounted ? /\{\{(?!count\}|formattedCount\}).+?\}\}/g : /\{\{.+?\}\}|\{\w+\}/g),
  ],
  ['tags', (text) => marks(text, /<\/?\w+\/?>/g)],
  ['blanks at the edges', (text) => text.replace(/\S(.*\S)?/s, '·')],
  ['line breaks', (text) => marks(text, /\n/g).length.toString()],
];

/** Where a language joins its texts in another way than English. */
const OWN_WAYS: Record<string, string[]> = {
  // A comma or a stroke stands where English has a blank.
  'folder.preview-total-size: other blanks at the edges': ['zh-Hans', 'zh-Hant', 'ko'],
};

function findFaults(locale: string, table: TextRecord, englishTexts = ENGLISH): string[] {
  const texts = flatten(table);
  const needed = neededKeys(locale, englishTexts);
  const missing = needed.filter((key) => !texts.has(key));
  const unknown = [...texts.keys()].filter((key) => !needed.includes(key));
  const differing = [...texts].flatMap(([key, text]) => {
    const isCounted = COUNTED.test(key);
    // Plural forms are held against the English `_other`, because English has no `_few` or `_many`
    // to compare with.
    const original = englishTexts.get(isCounted ? key.replace(COUNTED, '_other') : key);
    // A key without an English counterpart is already listed as unknown.
    if (original === undefined) return [];
    return MUST_AGREE.filter(([, of]) => of(text, isCounted) !== of(original, isCounted)).map(
      ([what]) => `${key}: other ${what}`,
    );
  });
  // The wording of a fault is also its key in `OWN_WAYS`, so an exemption is lost if that wording
  // changes here alone.
  return [
    ...missing.map((key) => `${key}: missing`),
    ...unknown.map((key) => `${key}: unknown`),
    ...differing.filter((fault) => !OWN_WAYS[fault]?.includes(locale)),
  ];
}

test('the English table is whole', () => {
  expect(findFaults('en-US', english)).toEqual([]);
  expect([...ENGLISH].filter(([, text]) => !text.trim())).toEqual([]);
});

test.each(TRANSLATED_LOCALES)('the table of %s fits the English one', async (locale) => {
  const table = (await loadTranslations(locale)) as TextRecord;
  expect(findFaults(locale, table)).toEqual([]);
});

describe('the check of a table', () => {
  const original = flatten({
    chat: {
      'files-edited_one': 'Edited {{count}} file in {{name}}',
      'files-edited_other': 'Edited {{count}} files in {{name}}',
      note: 'Took <elapsed>{{time}}</elapsed>',
      part: ' of {{size}}',
    },
  });
  // The form for one leaves out `{{count}}`, which a counted text may do.
  const russian = {
    'files-edited_one': 'Один файл в {{name}}',
    'files-edited_few': '{{count}} файла в {{name}}',
    'files-edited_many': '{{count}} файлов в {{name}}',
    'files-edited_other': '{{count}} файла в {{name}}',
    note: '<elapsed>{{time}}</elapsed>',
    part: ' из {{size}}',
  };

  test.each<[string, TextRecord, string[]]>([
    ['nothing wrong in a whole table', {}, []],
    ['a key of its own', { extra: 'x' }, ['chat.extra: unknown']],
    ['a renamed placeholder', { part: ' из {{sise}}' }, ['chat.part: other placeholders']],
    ['a lost tag', { note: '{{time}}' }, ['chat.note: other tags']],
    ['a lost blank', { part: 'из {{size}}' }, ['chat.part: other blanks at the edges']],
    [
      'a name lost in one form',
      { 'files-edited_few': '{{count}} файла' },
      ['chat.files-edited_few: other placeholders'],
    ],
  ])('sees %s', (_, change, faults) => {
    expect(findFaults('ru', { chat: { ...russian, ...change } }, original)).toEqual(faults);
  });

  test('sees a plural form that the language needs or does not have', () => {
    const { 'files-edited_many': _many, ...table } = russian;
    expect(findFaults('ru', { chat: table }, original)).toEqual([
      'chat.files-edited_many: missing',
    ]);
    // The surplus forms are still compared with the English `_other`. Their placeholders agree, so
    // each is listed once, as unknown.
    expect(findFaults('ja', { chat: russian }, original)).toEqual([
      'chat.files-edited_one: unknown',
      'chat.files-edited_few: unknown',
      'chat.files-edited_many: unknown',
    ]);
  });
});
