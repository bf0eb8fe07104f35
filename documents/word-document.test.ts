/*
 * Small Word archives are built in memory here and go through both `readDocument`, which gives
 * agents their text, and `convertDocument`, which gives previews their HTML. Comparing both
 * results for the same bytes shows where the two should agree and where they should differ, as
 * with hidden words. The last test calls `writeListNumber` directly, without a document.
 */
import { expect, test } from 'vitest';
import { convertDocument } from '#host/services/files/documents/convert.ts';
import { readDocument } from '../standalone/agent-backend/work/tools/documents/read-document.ts';
import { writeListNumber } from './list-numbers.ts';
import { pack, RELATIONS, relations } from './testing.ts';

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';

/**
 * `more` goes between the format and the text, for settings that few levels need, such as a linked
 * style. Each level starts at 1.
 */
const level = (number: number, format: string, text: string, more = '') =>
  `<w:lvl w:ilvl="${number}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}
    <w:lvlText w:val="${text}"/></w:lvl>`;
/**
 * `list` is a `w:numId`, not the id of the abstract definition behind it, and `level` counts from
 * 0. List 0 takes a paragraph out of the list of its style.
 */
const place = (list: number, level: number) =>
  `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`;
const paragraph = (text: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
const heading = (number: number, text: string) => paragraph(text, `<w:pStyle w:val="H${number}"/>`);

test('agents and previews see the numbers that Word counts', async () => {
  // Headings get their numbers through styles alone: H2 inherits list 1 from H1, and its level
  // comes from the `w:pStyle` in that level. Lists 2 and 3 share definition 8 and so one counter,
  // but list 3 begins anew at 5. One target is relative and the other starts with a slash, so both
  // forms have to be found.
  const bytes = await pack({
    '_rels/.rels': relations({ officeDocument: 'word/document.xml' }),
    'word/_rels/document.xml.rels': relations({
      numbering: 'numbering.xml',
      styles: '/word/styles.xml',
    }),
    'word/styles.xml': `<w:styles ${WORD}>
      <w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/><w:pPr><w:numPr>
        <w:numId w:val="1"/></w:numPr></w:pPr></w:style>
      <w:style w:type="paragraph" w:styleId="H2"><w:name w:val="heading 2"/><w:basedOn w:val="H1"/></w:style>
      </w:styles>`,
    'word/numbering.xml': `<w:numbering ${WORD}>
      <w:abstractNum w:abstractNumId="7">${level(0, 'upperRoman', '%1', '<w:pStyle w:val="H1"/>')}
        ${level(1, 'decimal', '%1.%2', '<w:pStyle w:val="H2"/><w:isLgl/>')}${level(2, 'lowerLetter', '%3)')}
        </w:abstractNum>
      <w:abstractNum w:abstractNumId="8">${level(0, 'decimal', '%1.')}${level(1, 'bullet', 'o')}</w:abstractNum>
      <w:num w:numId="1"><w:abstractNumId w:val="7"/></w:num>
      <w:num w:numId="2"><w:abstractNumId w:val="8"/></w:num>
      <w:num w:numId="3"><w:abstractNumId w:val="8"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="5"/>
        </w:lvlOverride></w:num></w:numbering>`,
    'word/document.xml': `<w:document ${WORD} ${RELATIONS}><w:body>${[
      heading(1, 'Scope'),
      heading(1, 'Price'),
      heading(2, 'Rent &amp; &lt;tea&gt;'),
      paragraph('monthly', place(1, 2)),
      paragraph('yearly', place(1, 2)),
      heading(2, 'Costs'),
      paragraph('weekly', place(1, 2)),
      paragraph('No number', `<w:pStyle w:val="H1"/>${place(0, 0)}`),
      paragraph('', `${place(2, 0)}<w:rPr><w:del/></w:rPr>`),
      paragraph('Milk', place(2, 0)),
      paragraph('fresh', place(2, 1)),
      paragraph('See 2.1'),
      paragraph('Bread', place(2, 0)),
      paragraph('Later', place(3, 0)),
      paragraph('Last', place(3, 0)),
    ].join('')}</w:body></w:document>`,
  });
  const lines = (await readDocument('tender.docx', bytes))?.text.split('\n\n');
  // After two H1 paragraphs the counter stands at 2, and `w:isLgl` makes the first H2 "2.1" rather
  // than "II.1". The second H2 clears the level below it, so "weekly" is a) again. The empty
  // paragraph whose mark is deleted doesn't count, which leaves 1 for "Milk". The bullet and "See
  // 2.1" don't disturb the first level, so "Bread" is 2. List 3 then starts at 5 and goes on to 6.
  expect(lines).toEqual([
    ...[
      'I Scope',
      'II Price',
      '2.1 Rent & <tea>',
      'a) monthly',
      'b) yearly',
      '2.2 Costs',
      'a) weekly',
    ],
    ...['No number', '1. Milk', 'fresh', 'See 2.1', '2. Bread', '5. Later', '6. Last'],
  ]);
  const html = await convertDocument('docx', bytes);
  expect(html).toContain('<h1>II Price</h1><h2>2.1 Rent &amp; &lt;tea&gt;</h2>');
  // The browser counts nothing there, but marks what has a bullet.
  expect(html).toContain(
    '<ol style="list-style: none"><li>1. Milk<ul><li>fresh</li></ul></li></ol><p>See 2.1</p>' +
      '<ol style="list-style: none"><li>2. Bread</li><li>5. Later</li><li>6. Last</li></ol>',
  );
});

test('what Word hides is marked for agents, and left out of previews', async () => {
  const run = (text: string, looks = '') =>
    `<w:r><w:rPr>${looks}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
  // Two hidden runs side by side must come out as one passage, "(hidden: or 900)", and not as two.
  const hidden = run(' or', '<w:vanish/>') + run(' 900', '<w:vanish/>');
  // With `w:specVanish`, `w:vanish` doesn't count as hiding, so this number stays in both results.
  const heading = run('2.1', '<w:vanish/><w:specVanish/>');
  const bytes = await pack({
    '_rels/.rels': relations({ officeDocument: 'word/document.xml' }),
    'word/document.xml': `<w:document ${WORD}><w:body><w:p>${heading}${run(' For 950')}${hidden}${run(' euros')}</w:p>
      </w:body></w:document>`,
  });
  expect((await readDocument('offer.docx', bytes))?.text).toBe(
    '2.1 For 950 (hidden: or 900) euros',
  );
  // The hidden runs take their leading spaces along, so a single space is left before "euros".
  expect(await convertDocument('docx', bytes)).toBe('<p>2.1 For 950 euros</p>');
});

test('agents and previews read equations, fields, text boxes, and words with readings or a direction', async () => {
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
  const m = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;
  const fraction = (above: string, below: string) =>
    `<m:f><m:num>${above}</m:num><m:den>${below}</m:den></m:f>`;
  const power = (base: string, high: string) =>
    `<m:sSup><m:e>${base}</m:e><m:sup>${high}</m:sup></m:sSup>`;
  const math = (...parts: string[]) => `<m:oMath>${parts.join('')}</m:oMath>`;
  const brackets = `<m:d><m:dPr><m:begChr m:val="["/><m:endChr m:val="]"/></m:dPr><m:e>${m('a')}</m:e></m:d>`;
  const root = `<m:rad><m:deg/><m:e>${m('2b')}</m:e></m:rad>`;
  const sum = `<m:nary><m:naryPr><m:chr m:val="∑"/></m:naryPr><m:sub>${m('i=1')}</m:sub><m:sup>${m('9')}</m:sup>
    <m:e>${m('i')}</m:e></m:nary>`;
  // Each key is the text expected from the paragraph content beside it. "Add 2" needs a space
  // before the fraction, or it would read as 21/2. Digits in a power are raised, also after a
  // minus sign, while the letter n keeps a caret. Parts of several characters, such as a+1 or 2b,
  // get parentheses. Of the word with a reading, only the base is expected.
  const paragraphs = {
    'Du, Ann, tiltræder': `${run('Du, ')}<w:fldSimple w:instr="MERGEFIELD Name">${run('Ann')}</w:fldSimple>${run(', tiltræder')}`,
    東京: `<w:r><w:ruby><w:rt>${run('とうきょう')}</w:rt><w:rubyBase>${run('東京')}</w:rubyBase></w:ruby></w:r>`,
    'in order': `<w:bdo w:val="ltr">${run('in order')}</w:bdo>`,
    'in a box': `<w:r><w:drawing><wp:inline><w:txbxContent><w:p>${run('in a box')}</w:p></w:txbxContent></wp:inline></w:drawing></w:r>`,
    'Add 2 1/2 l': run('Add 2') + math(fraction(m('1'), m('2'))) + run(' l'),
    '10³ y⁻²=(a+1)/(x^n)': `<m:oMathPara>${math(
      ...[power(m('10'), m('3')), m(' '), power(m('y'), m('−2')), m('=')],
      fraction(m('a+1'), power(m('x'), m('n'))),
    )}</m:oMathPara>`,
    '[a]√(2b)∑_(i=1)⁹ i': math(brackets, root, sum),
  };
  const bytes = await pack({
    '_rels/.rels': relations({ officeDocument: 'word/document.xml' }),
    'word/document.xml': `<w:document ${WORD} xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"
      xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"><w:body>${Object.values(
        paragraphs,
      )
        .map((content) => `<w:p>${content}</w:p>`)
        .join('')}</w:body></w:document>`,
  });
  // Keys and values of an object come in the same order, so the texts line up with the paragraphs.
  // None of them contains a character that HTML escapes, which is why they also serve for the
  // preview.
  const texts = Object.keys(paragraphs);
  expect((await readDocument('contract.docx', bytes))?.text.split('\n\n')).toEqual(texts);
  expect(await convertDocument('docx', bytes)).toBe(texts.map((text) => `<p>${text}</p>`).join(''));
});

// Letters repeat after the 26th, so 28 is the second letter twice. The Russian list leaves out ё
// and й, which makes к the tenth. Chinese 105 needs a zero for its missing tens, and Japanese 115
// has no one before the hundred or the ten.
test.each([
  ['upperRoman', 1949, 'MCMXLIX'],
  ['lowerLetter', 28, 'bb'],
  ['decimalZero', 7, '07'],
  ['russianLower', 10, 'к'],
  ['chineseCountingThousand', 21, '二十一'],
  ['chineseCountingThousand', 105, '一百零五'],
  ['japaneseCounting', 115, '百十五'],
  ['decimalEnclosedCircleChinese', 3, '③'],
])('a number in the format %s', (format, value, text) => {
  expect(writeListNumber(value, format)).toBe(text);
});
