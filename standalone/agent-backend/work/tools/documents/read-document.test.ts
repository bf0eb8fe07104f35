/*
 * Checks `readDocument` from end to end on small documents that are built in memory: PDFs, Word
 * files, slides, sheets and a mail. `pdf` joins drawing commands and form fields to a whole
 * document, while `pack` takes the XML parts of an Office file by their paths. The bytes then go
 * to `readDocument` with a file name, and the tests compare the text that comes back, mostly
 * through `textOf`. In the expected texts a tab parts two cells, so two tabs in a row are an empty
 * cell. Only the test of the Japanese PDF has to set something up first.
 */
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { pack, RELATIONS, relations } from '#documents/testing.ts';
import { provideCharacterMaps } from './pdf-pages.ts';
import { readDocument } from './read-document.ts';

/**
 * `/Length` has to be in bytes but is counted in characters here, and `pdf` writes UTF-8. The two
 * agree only while the content is ASCII, which is why the Japanese text below is given in
 * hexadecimal digits.
 */
const stream = (fields: string, content: string) =>
  `<< ${fields} /Length ${content.length} >>\nstream\n${content}\nendstream`;

/**
 * No font file is embedded, only names and an encoding. The bytes of a text can become characters
 * only with the map for that encoding.
 */
const JAPANESE_FONT = `<< /Type /Font /Subtype /Type0 /BaseFont /Ryumin /Encoding /90ms-RKSJ-H /DescendantFonts [
  << /Type /Font /Subtype /CIDFontType0 /BaseFont /Ryumin /CIDSystemInfo
  << /Registry (Adobe) /Ordering (Japan1) /Supplement 2 >> /FontDescriptor
  << /Type /FontDescriptor /FontName /Ryumin /Flags 4 >> >>] >>`;

/** A PDF document with a picture P, a font F, and J, which it names only. `pages` are the drawing commands of each page. */
function pdf(pages: string[], fields: string[] = []): Buffer {
  // Objects 1 to 4 are the same in each document, and each page adds two: itself and its commands.
  // Three pages are objects 5, 7 and 9, with their commands in 6, 8 and 10.
  const ids = pages.map((_, index) => 5 + index * 2);
  // The order matters, as an object's number is its place in this list plus one. The references
  // count on it: 2 is the list of pages, 3 the picture and 4 the font. Another object in front of
  // the pages would shift the 5 and the 6 that their numbers start from.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${ids.map((id) => `${id} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    stream(
      '/Subtype /Image /Width 2 /Height 2 /ColorSpace /DeviceGray /BitsPerComponent 8',
      'abcd',
    ),
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap((commands, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Annots [${fields.join(' ')}] /Contents ${6 + index * 2} 0 R
        /Resources << /XObject << /P 3 0 R >> /Font << /F 4 0 R /J ${JAPANESE_FONT} >> >> >>`,
      stream('', commands),
    ]),
  ];
  const numbered = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`);
  // There is no table of byte offsets, so the objects can change their length freely, and the
  // reader has to find them by their numbers.
  return Buffer.from(`%PDF-1.4\n${numbered.join('\n')}\ntrailer << /Root 1 0 R >>`);
}

const textOf = async (name: string, bytes: Buffer) => (await readDocument(name, bytes))?.text;

test('scanned pages of a PDF are named, and shown when they are asked for', async () => {
  // The pages have a text, a picture and nothing. The matrix gives the picture a quarter turn to
  // the left: its upper left corner, (0, 1) in the unit square, lands at (0, 0), the lower left of
  // the page.
  const bytes = pdf(['BT /F 9 Tf (Tea) Tj ET', 'q 0 99 -99 0 99 0 cm /P Do Q', '']);
  // The empty third page gets only its heading. Without text, `isPicture` asks whether anything is
  // drawn at all, and nothing is.
  expect(await readDocument('letter.pdf', bytes)).toEqual({
    text: '--- Page 1\nTea\n--- Page 2\n(A picture without text. read_file shows it with page 2.)\n--- Page 3\n',
  });
  // The text has 16 characters, few enough for `isPicture` to take it for the mark of a scanning
  // program, and the picture covers the whole page. So the text is kept, and the picture is named
  // after it.
  const marked = pdf(['q 99 0 0 99 0 0 cm /P Do Q BT /F 9 Tf (Scanned with Tea) Tj ET', '']);
  expect(await textOf('marked.pdf', marked)).toMatch(
    /with Tea\n\(The rest is a picture\. .* page 1/,
  );
  // The same with the text in front of the picture. As the document has a single page, its picture
  // comes along without being asked for.
  const headed = pdf(['BT /F 9 Tf (Scanned with Tea) Tj ET q 99 0 0 99 0 0 cm /P Do Q']);
  expect((await readDocument('headed.pdf', headed))?.picture).toBeDefined();
  const scan = await readDocument('letter.pdf', bytes, 2);
  const { data, info } = await sharp(scan?.picture).raw().toBuffer({ resolveWithObject: true });
  // Takes fractions of the width and height, so it holds for whatever size the picture was scaled
  // to. The first channel is enough, as grey has the same value in all of them.
  const at = (x: number, y: number) =>
    data[(Math.floor(y * info.height) * info.width + Math.floor(x * info.width)) * info.channels];
  // It stands on its side there.
  const corners = [at(0.1, 0.1), at(0.9, 0.1), at(0.1, 0.9), at(0.9, 0.9)];
  // The bytes of the picture are the letters a to d, so each grey can be read as a letter. It is
  // stored as "ab" above "cd", and a quarter turn to the left makes that "bd" above "ac". A turn
  // the other way would give "ca" above "db".
  expect(corners.map((grey = 0) => String.fromCharCode(grey))).toEqual(['b', 'd', 'a', 'c']);
  expect((await readDocument('letter.pdf', bytes, 1))?.picture).toBeUndefined();
  await expect(readDocument('letter.pdf', bytes, 4)).rejects.toThrow('only 3 pages');
  // It covers 81 of 9801 units, far below `LEAST_PART`. That limit only counts on pages that have
  // some text, so this one is still a picture.
  const stamp = await readDocument('stamp.pdf', pdf(['q 9 0 0 9 9 9 cm /P Do Q']));
  expect(stamp?.picture).toBeDefined();
});

test('a Japanese PDF is read without the fonts that it names', async () => {
  // Has to come before the document is read, as the maps for named encodings are looked up in this
  // folder.
  provideCharacterMaps(join(import.meta.dirname, '../../../../../resources/cmaps'));
  // Three characters of two bytes each. Read byte by byte, they would give six wrong ones.
  const bytes = pdf(['BT /J 9 Tf <90bf8b818f91> Tj ET']);
  expect(await textOf('bill.pdf', bytes)).toBe('--- Page 1\n請求書');
});

test('a document with a password is no damaged one, and one with macros is read', async () => {
  // These eight bytes are the whole file. They have to be enough to tell a locked workbook from a
  // broken one, since there is nothing behind them to read.
  const locked = Buffer.from('D0CF11E0A1B11AE1', 'hex');
  await expect(readDocument('pay.xlsx', locked)).rejects.toThrow('protected by a password');
  const text = '<w:document><w:body><w:p><w:r><w:t>Tea</w:t></w:r></w:p></w:body></w:document>';
  // The package has no list of relations, so the main part has to be found by its usual path.
  expect(await textOf('letter.docm', await pack({ 'word/document.xml': text }))).toBe('Tea');
});

/** Draws texts at these places, as the program of a document does. */
const draw = (...texts: (readonly [x: number, y: number, text: string])[]) =>
  texts.map(([x, y, text]) => `BT /F 2 Tf ${x} ${y} Td (${text}) Tj ET`).join('\n');

test('the rows of a table in a PDF stay together, and its empty cells stay empty', async () => {
  // The amounts start one unit to the right of their headings, at 71 and 51 instead of 70 and 50,
  // so a column can't be found by equal positions. "Ben" is the second line of a cell, with
  // nothing else at its height.
  const rows = draw(
    [5, 90, 'Account 123 of Ann, all that came and went'],
    ...([
      [5, 80, 'Day'],
      [15, 80, 'For'],
      [50, 80, 'Debit'],
      [70, 80, 'Credit'],
    ] as const),
    ...([
      [5, 76, '1 May'],
      [15, 76, 'Rent from'],
      [15, 73, 'Ben'],
      [71, 76, '800'],
    ] as const),
    ...([
      [5, 70, '2 May'],
      [15, 70, 'Rent, returned'],
      [51, 70, '800'],
    ] as const),
    [5, 60, 'Please check all of this within six weeks from now.'],
  );
  // The 800 of 1 May follows two tabs, as its Debit cell is empty, while that of 2 May follows
  // one. "Ben" keeps a tab for the empty Day. The sentences around the table have no tabs, though
  // they run across its columns.
  expect(await textOf('account.pdf', pdf([rows]))).toBe(
    [
      '--- Page 1',
      'Account 123 of Ann, all that came and went',
      'Day\tFor\tDebit\tCredit',
      '1 May\tRent from\t\t800',
      '\tBen',
      '2 May\tRent, returned\t800',
      'Please check all of this within six weeks from now.\n',
    ].join('\n'),
  );
});

test('what was entered into a form stands beside its label', async () => {
  const labels = draw([5, 90, 'Name'], [5, 80, 'Pin'], [5, 70, 'yes'], [25, 70, 'no']);
  // The rectangle reaches from 1 below `y` to 3 above it, so a label that is drawn at the same `y`
  // stands at the height of the field.
  const field = (x: number, y: number, more: string) =>
    `<< /Type /Annot /Subtype /Widget /Rect [${x} ${y - 1} ${x + 20} ${y + 3}] ${more} >>`;
  // The state is given as the value and as the look that is shown. Both looks borrow object 3, the
  // picture, so only the name of the state tells a ticked box from an empty one.
  const box = (
    x: number,
    state: string,
  ) => `<< /Type /Annot /Subtype /Widget /Rect [${x} 70 ${x + 2} 72]
    /FT /Btn /V /${state} /AS /${state} /AP << /N << /On 3 0 R /Off 3 0 R >> >> >>`;
  // The lowest field comes first, so the order of the list can't be what places the entries. The
  // flag 8192 marks a password and `/F 2` a hidden field, and neither value may appear in the
  // text.
  const bytes = pdf(
    [labels],
    [
      field(5, 60, '/FT /Tx /V (Nothing stands beside this)'),
      field(12, 90, '/FT /Tx /V (Ada)'),
      field(12, 80, '/FT /Tx /Ff 8192 /V (1234)'),
      field(40, 80, '/FT /Tx /F 2 /V (hidden)'),
      box(9, 'Off'),
      box(28, 'On'),
    ],
  );
  expect(await textOf('form.pdf', bytes)).toBe(
    '--- Page 1\nName Ada\nPin\nyes ☐ no ☒\nNothing stands beside this\n',
  );
});

test('an entry below a line of labels belongs to the one above it', async () => {
  const field = (x: number, value: string) =>
    `<< /Type /Annot /Subtype /Widget /Rect [${x} 80 ${x + 30} 86] /FT /Tx /V (${value}) >>`;
  // The field on the left is empty and has to show as a blank to fill in. Otherwise the entry on
  // the right could be taken for that of the first label.
  const bytes = pdf([draw([5, 90, 'Firm'], [50, 90, 'Name'])], [field(5, ''), field(50, 'Ada')]);
  expect(await textOf('form.pdf', bytes)).toMatch(/Firm\tName\n____\tAda/);
});

test('a table that goes on keeps its columns, though nothing stands in some of them', async () => {
  const first = draw(
    ...([
      [5, 80, 'For'],
      [50, 80, 'Debit'],
      [70, 80, 'Credit'],
    ] as const),
    ...([
      [5, 76, 'Rent'],
      [70, 76, '800'],
    ] as const),
    ...([
      [5, 72, 'Power'],
      [50, 72, '45'],
    ] as const),
  );
  // Nothing stands at 50 on this page, so it doesn't show by itself that there is a column between
  // the two texts. Only the first page tells.
  const next = draw([5, 90, 'Account 123'], [5, 80, 'Rent'], [70, 80, '700']);
  const bytes = pdf([first, next]);
  expect(await textOf('account.pdf', bytes)).toMatch(/Account 123\nRent\t\t700\n$/);
  // Asking for the second page alone must not lose the empty cell, so the columns of the page
  // before it have to be known here too.
  expect((await readDocument('account.pdf', bytes, 2))?.text).toMatch(/\nRent\t\t700$/);
});

test('raised and lowered numbers in a PDF stay in their line', async () => {
  // Sets the rise back to 0 and the size to 9, or all that follows in the line would be small and
  // shifted as well.
  const small = (rise: number, text: string) => `/F 5 Tf ${rise} Ts (${text}) Tj 0 Ts /F 9 Tf`;
  const line = `BT /F 9 Tf 5 50 Td (10) Tj ${small(4, '-6')} ( t CO) Tj ${small(-2, '2')} ( a year) Tj ET`;
  // The raised -6 becomes superscript characters, as "10-6" would be another number. The lowered 2
  // becomes a plain digit, and neither starts a line of its own.
  expect(await textOf('air.pdf', pdf([line]))).toBe('--- Page 1\n10⁻⁶ t CO2 a year');
});

test('a table that was written column by column is read in rows', async () => {
  // Empty texts are dropped only after each text got its height, so they leave a gap. In the Debit
  // column, "8,00" stands at 82, beside "Tea", and nothing at 86.
  const column = (x: number, texts: string[]) =>
    draw(...texts.map((text, line) => [x, 90 - line * 4, text] as const).filter(([, , t]) => t));
  const columns = [
    column(5, ['For', 'Rent', 'Tea', 'Power']),
    column(50, ['Debit', '', '8,00', '45,90']),
    column(70, ['Credit', '800,00', '', '']),
  ];
  expect(await textOf('account.pdf', pdf([columns.join('\n')]))).toMatch(
    'For\tDebit\tCredit\nRent\t\t800,00\nTea\t8,00\nPower\t45,90',
  );
});

test('a text in two columns is read one column after the other', async () => {
  const column = (x: number, words: string[]) =>
    draw(...words.map((word, line): [number, number, string] => [x, 90 - line * 3, word]));
  // Both columns have lines at 90, 87 and 84, drawn one column after the other just as in the
  // table above. Here the sentences go on downwards, so joining the lines by height would mix them
  // up.
  const letter = [
    column(5, ['Dear Ann, I write to', 'you because the tea', 'is gone. Please buy']),
    column(50, ['some more of it, but', 'not the green one, as', 'nobody here likes it.']),
  ];
  expect(await textOf('letter.pdf', pdf([letter.join('\n')]))).toMatch(
    /to\nyou because the tea\nis gone. Please buy\nsome more of it, but\nnot the green one/,
  );
});

test('a Word document says what stands in empty cells, headers and footers', async () => {
  const p = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const row = (...cells: string[]) =>
    `<w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`;
  // A cell that spans two columns. The cell after it has to land in the third, so "Both" is
  // followed by two tabs.
  const wide = '<w:tcPr><w:gridSpan w:val="2"/></w:tcPr>';
  const inner = `<w:tbl>${row(p('Rent'), p(''), p('7'))}${row(p('Tea'), p('2'), p(''))}</w:tbl>`;
  // The last table has several paragraphs in each cell of its second row, which belong together
  // line by line: "Rent" with 7 and "Tea" with 2. In the table of names only one cell has two
  // paragraphs, and these are joined by a space instead.
  const document = `<w:document ${RELATIONS}><w:body>
    <w:tbl>${row(p('Tea Club') + p('Teatown'), p('1 May'))}</w:tbl>
    ${p('Who has paid?')}<w:tbl>${row(p('Eve'), p(''), p('40,00'))}</w:tbl>
    <w:tbl>${row(p('Name'), p('May'), p('June'))}${row(p('Ada') + p('Tea'), p('40,00'), p(''))}
      ${row(p('Ben'), p(''), p('40,00'))}${row(wide + p('Both'), p('80,00'))}</w:tbl>
    <w:tbl>${row(p('Old'), p('New'))}${row(inner, inner)}</w:tbl>
    <w:tbl>${row(p('Year'), p('2026'))}${row(p('') + p('Rent') + p('Tea'), p('€') + p('7') + p('2') + p(''))}</w:tbl>
    <w:p><w:del><w:r><w:delText>Old</w:delText></w:r></w:del><w:r><w:sym w:font="Wingdings" w:char="F0FE"/><w:t>Thanks</w:t><w:tab/><w:t>Ann</w:t></w:r></w:p>
    <w:sectPr><w:headerReference w:type="default" r:id="h"/><w:headerReference w:type="first" r:id="f"/>
      <w:footerReference w:type="default" r:id="a"/></w:sectPr></w:body></w:document>`;
  // The header `f` is for a first page that differs, but the section doesn't turn that on with
  // `w:titlePg`. So its text must be missing from the result.
  const bytes = await pack({
    'word/document.xml': document,
    'word/_rels/document.xml.rels': relations({ h: 'h.xml', f: 'f.xml', a: 'a.xml' }),
    'word/h.xml': `<w:hdr><w:tbl>${row(p(''), p('Tea Club'))}</w:tbl></w:hdr>`,
    'word/f.xml': `<w:hdr>${p('No page shows this')}</w:hdr>`,
    'word/a.xml': `<w:ftr>${p('Account 123')}</w:ftr>`,
  });
  expect(await textOf('list.docx', bytes)).toBe(
    [
      '(Tracked changes: 1 deletion. This is the text with all of them accepted.)',
      '--- Header\n\tTea Club\n--- Text\nTea Club\n\nTeatown\n1 May\n\nWho has paid?\n\nEve\t\t40,00\n',
      'Name\tMay\tJune\nAda Tea\t40,00\t\nBen\t\t40,00\nBoth\t\t80,00\n',
      'Old\tNew\nRent\t\t7\nTea\t2\t\nRent\t\t7\nTea\t2\t\n',
      'Year\t2026\n\t€\nRent\t7\nTea\t2\n',
      '🗹Thanks\tAnn\n--- Footer\nAccount 123',
    ].join('\n'),
  );
});

test('a Word document has its notes and comments, marked as in the text', async () => {
  const p = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  // The ids are out of order on purpose: note 8 is the first in the text and becomes [1], and note
  // 7 becomes [2]. Note 5 stands in a deletion, so it gets no number and its text is left out, as
  // is the separator. The comment has the id 0, which must not pass for a missing one.
  const bytes = await pack({
    '_rels/.rels': relations({ officeDocument: 'word/document.xml' }),
    'word/_rels/document.xml.rels': relations({
      footnotes: 'footnotes.xml',
      endnotes: 'endnotes.xml',
      comments: 'comments.xml',
    }),
    'word/document.xml': `<w:document><w:body><w:p><w:r><w:t>Rent</w:t><w:footnoteReference w:id="8"/></w:r>
      <w:del><w:r><w:footnoteReference w:id="5"/></w:r></w:del><w:r><w:commentRangeStart w:id="0"/>
      <w:t xml:space="preserve"> is 500</w:t><w:endnoteReference w:id="2"/><w:commentRangeEnd w:id="0"/>
      <w:footnoteReference w:id="7"/></w:r></w:p></w:body></w:document>`,
    'word/footnotes.xml': `<w:footnotes><w:footnote w:id="0" w:type="separator">${p('')}</w:footnote>
      <w:footnote w:id="5">${p('Old')}</w:footnote><w:footnote w:id="7">${p('Monthly')}</w:footnote>
      <w:footnote w:id="8">${p('Without heating')}</w:footnote></w:footnotes>`,
    'word/endnotes.xml': `<w:endnotes><w:endnote w:id="2">${p('Since May')}</w:endnote></w:endnotes>`,
    'word/comments.xml': `<w:comments><w:comment w:id="0" w:author="Ann">${p('Too much?')}</w:comment></w:comments>`,
  });
  // The comment quotes the words between its two marks, without the [i] that also stands there.
  expect((await textOf('lease.docx', bytes))?.split('\n')).toEqual([
    '(Tracked changes: 1 deletion. This is the text with all of them accepted.)',
    'Rent[1] is 500[i][2]',
    ...['--- Footnotes', '[1] Without heating', '[2] Monthly', '--- Endnotes', '[i] Since May'],
    ...['--- Comments', 'Ann on "is 500": Too much?'],
  ]);
});

test('older Word forms say what was ticked and chosen', async () => {
  const field = (choice: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${choice}</w:ffData></w:fldChar><w:instrText>FORM</w:instrText>
    <w:fldChar w:fldCharType="end"/><w:t xml:space="preserve"> </w:t></w:r>`;
  const list = (result: string) =>
    field(`<w:ddList>${result}<w:listEntry w:val="tea"/><w:listEntry w:val="milk"/></w:ddList>`);
  // `w:checked` without a value means yes, and with 0 it outweighs the default of 1. The result of
  // a list counts from zero, so 1 is "milk", and a list without a result shows its first entry.
  const bytes = await pack({
    'word/document.xml': `<w:document><w:body><w:p>${[
      field('<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>'),
      field('<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>'),
      list('<w:result w:val="1"/>'),
      list(''),
    ].join('')}</w:p></w:body></w:document>`,
  });
  expect(await textOf('order.docx', bytes)).toBe('☒ ☐ milk tea ');
});

test('slides have their notes, and name their charts', async () => {
  const shape = (type: string, text: string) =>
    `<p:sp><p:nvPr><p:ph type="${type}"/></p:nvPr><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`;
  // The path of the notes is relative to the folder of the slide. The slide number on the notes
  // page is a placeholder of its own and has to stay out of the notes.
  const bytes = await pack({
    'ppt/presentation.xml': `<p:presentation ${RELATIONS}><p:sldIdLst><p:sldId r:id="a"/></p:sldIdLst></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relations({ a: 'slides/slide1.xml' }),
    'ppt/slides/slide1.xml': `<p:sld show="0"><p:spTree>${shape('title', 'Sales')}<p:graphicFrame><a:graphic>
      <a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/chart"/></a:graphic></p:graphicFrame></p:spTree></p:sld>`,
    'ppt/slides/_rels/slide1.xml.rels': relations({ notesSlide: '../notesSlides/notesSlide1.xml' }),
    'ppt/notesSlides/notesSlide1.xml': `<p:notes><p:spTree>${shape('body', 'Smile')}${shape('sldNum', '1')}</p:spTree></p:notes>`,
  });
  expect(await textOf('talk.pptx', bytes)).toBe(
    '--- Slide 1 (hidden)\nSales\n(A chart)\n--- Speaker notes\nSmile',
  );
});

// The first plain text only points elsewhere, so the HTML has to be taken. The second says
// something itself and is kept. At 59 and 48 characters the useless one is the longer, so the
// length of the plain text can't decide.
test.each([
  ['See it at https://tea.example.test/mails/2026/12/29/for-ann', /<p>The tea comes on Monday/],
  ['The tea comes on Monday between nine and eleven.', /\n\nThe tea comes/],
])('a mail whose plain text is "%s" says when the tea comes', async (plain, expected) => {
  // The sentence has 120 characters, more than twice as many as the second plain text, which must
  // be preferred all the same.
  const html = `<p>The tea comes on Monday${' between nine and eleven'.repeat(4)}.</p>`;
  const part = (type: string, text: string) => `--b\nContent-Type: text/${type}\n\n${text}\n`;
  const mail = `Subject: Tea\nContent-Type: multipart/alternative; boundary=b\n\n${part('plain', plain)}${part('html', html)}--b--`;
  expect(await textOf('tea.eml', Buffer.from(mail))).toMatch(expected);
});

test('a sheet has its own row numbers, and each formula once', async () => {
  const cell = (place: string, value: string, formula = '') =>
    `<c r="${place}">${formula}<v>${value}</v></c>`;
  const row = (number: number, ...cells: string[]) => `<row r="${number}">${cells.join('')}</row>`;
  // Only the first cell of a shared formula holds its text. The others have just the id, and their
  // formula follows from how far they are from the first.
  const shared = (text = '', id = 0) => `<f t="shared" si="${id}">${text}</f>`;
  const bytes = await pack({
    'xl/workbook.xml': `<workbook ${RELATIONS}><sheets><sheet name="Bill" r:id="a"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations({ a: 'worksheets/sheet1.xml' }),
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${[
      row(2, cell('A2', '2'), cell('B2', '4', shared('A2*$A$9&amp;"A2"'))),
      row(3, cell('A3', '3'), cell('B3', '6', shared()), cell('C3', '9', shared())),
      row(4, cell('A4', '5'), cell('B4', '10', '<f>A4*$A$9&amp;"A2"</f>')),
      row(6, cell('B6', '20', '<f>SUM(B2:B4)</f>')),
      row(7, cell('A7', '1', shared('SUM(D:$E)', 1)), cell('B7', '2', shared('', 1))),
      row(8, cell('A8', '3', '<f>SUM(T[Q1],5:5)</f>')),
      row(9, cell('A9', '4', '<f>SUM(T[Q1],6:6)</f>')),
    ].join('')}</sheetData></worksheet>`,
  });
  // B4 has a formula of its own, but it is what B2 becomes two rows further down, so the note at
  // B2 covers it. C3 is one column to the right and is written out, with A moved to B, while
  // `$A$9` and the quoted "A2" stay. In rows 8 and 9, 5:5 moves to 6:6, but `T[Q1]` names a column
  // of a table and must not move like a cell.
  expect((await textOf('bill.xlsx', bytes))?.split('\n')).toEqual([
    '--- Sheet Bill',
    'row2\t2\t4 (=A2*$A$9&"A2", and so on to row 4)',
    'row3\t3\t6\t9 (=B3*$A$9&"A2")',
    'row4\t5\t10',
    'row6\t\t20 (=SUM(B2:B4))',
    'row7\t1 (=SUM(D:$E), and so on to column B)\t2',
    'row8\t3 (=SUM(T[Q1],5:5), and so on to row 9)',
    'row9\t4',
  ]);
});

test('each number in a sheet is exact, and says what its format means', async () => {
  // Its four parts are for positive numbers, negative ones, zero and text. The part for zero shows
  // a dash, yet the result has to be "0 €".
  const account = '_-* #,##0.00\\ "€"_-;\\-* #,##0.00\\ "€"_-;_-* "-"??\\ "€"_-;_-@_-';
  // The number itself is never rounded: 0.0535 stays 5.35%, though its format has one decimal.
  // Where the format shows something that can't stand for the number, that follows in brackets, as
  // for 1234567 in thousands: 1,235. A format that shows nothing, such as ";;;", doesn't hide the
  // 7.
  const numbers: [format: string, value: number, shown: string][] = [
    ['#,##0.00', -1234.567, '-1234.567'],
    ['#,##0_);[Red](#,##0)', -5, '-5'],
    ["#'##0.00;#'##0.00-", -1234.5, '-1234.5'],
    ['# ?/?', 1.5, '1.5'],
    ['0.00E+00', 1234, '1234'],
    ['#,##0.00\\ "€"', 1200, '1200 €'],
    ['[$£-809]#,##0.00', 1150.5, '£1150.5'],
    ['[$€-407]\\ #,##0.00', 0.5, '€ 0.5'],
    ['"$"#,##0_);("$"#,##0)', -5, '-$5'],
    [account, -12.25, '-12.25 €'],
    [account, 0, '0 €'],
    ['0.0%', 0.0535, '5.35%'],
    ['0" CO2-eq";[Red]0" CO2-eq"', -5, '-5 CO2-eq'],
    ['00000', 1067, '01067'],
    ['000\\-00\\-0000', 78051120, '078-05-1120'],
    ['#,##0,', 1234567, '1234567 (1,235)'],
    ['[>=1000000]0.0,,"M";0', 1234567, '1234567 (1.2M)'],
    ['"yes";;"no"', 0, '0 (no)'],
    [';;;', 7, '7'],
  ];
  // The formats are put into an attribute, so their quotes must be escaped. `replace` only changes
  // the first ">", which is enough as no format here has two.
  const formats = numbers.map(
    ([format], id) =>
      `<numFmt numFmtId="${200 + id}" formatCode="${format.replaceAll('"', '&quot;').replace('>', '&gt;')}"/>`,
  );
  // A cell's `s` is a place in this list and not the id of a format. Both lists follow `numbers`,
  // so cell 3 leads to style 3 and from there to format 203.
  const styles = numbers.map((_, id) => `<xf numFmtId="${200 + id}"/>`);
  const rows = numbers.map(([, value], id) => `<row><c s="${id}"><v>${value}</v></c></row>`);
  const bytes = await pack({
    'xl/workbook.xml': `<workbook ${RELATIONS}><sheets><sheet name="Offers" r:id="a"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations({ a: 'worksheets/sheet1.xml' }),
    'xl/styles.xml': `<styleSheet><numFmts>${formats.join('')}</numFmts><cellXfs>${styles.join('')}</cellXfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`,
  });
  const lines = (await textOf('offers.xlsx', bytes))?.split('\n').slice(1);
  // Neither rows nor cells say where they are, so they have to be counted from row 1.
  expect(lines).toEqual(numbers.map(([, , shown], index) => `row${index + 1}\t${shown}`));
});

test('a Word document says what is struck out, where pictures are, and that it is a draft', async () => {
  const run = (text: string, look = '') =>
    `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
  const style = (id: string, strike: string, base = '') =>
    `<w:style w:styleId="${id}"><w:basedOn w:val="${base}"/><w:rPr>${strike}</w:rPr></w:style>`;
  const drawing = (content: string) =>
    `<w:r><w:drawing><a:graphic>${content}</a:graphic></w:drawing></w:r>`;
  // The two struck runs side by side, one struck once and one twice, have to share one pair of
  // marks, with the space after them outside. "Dropped" is struck only through the style it is
  // based on, and a `w:strike` of 0 in a run turns that off again.
  const body = [
    run('10') +
      run('2', '<w:vertAlign w:val="superscript"/>') +
      run(' m: ') +
      run('1.200', '<w:strike/>') +
      run(' € ', '<w:dstrike/>') +
      run('950 €', '<w:strike w:val="0"/>'),
    drawing('<pic:pic><a:blip/></pic:pic>') + drawing('<c:chart/>'),
    `<w:ins>${run('Ann')}</w:ins><w:del><w:r><w:delText>Ben</w:delText></w:r></w:del><w:ins>${run(' pays')}</w:ins>`,
    `<w:pPr><w:pStyle w:val="Dropped"/></w:pPr>${run('Pets') + run(' No smoking', '<w:strike w:val="0"/>')}`,
    run('14 days', '<w:rStyle w:val="Old"/>') + run(' 30 days'),
  ];
  const bytes = await pack({
    'word/_rels/document.xml.rels': relations({ styles: 'styles.xml' }),
    'word/styles.xml': `<w:styles>${style('Old', '<w:dstrike/>') + style('Dropped', '', 'Old')}</w:styles>`,
    'word/document.xml': `<w:document><w:body>${body.map((runs) => `<w:p>${runs}</w:p>`).join('')}</w:body></w:document>`,
  });
  expect(await textOf('offer.docx', bytes)).toBe(
    '(Tracked changes: 2 insertions, 1 deletion. This is the text with all of them accepted.)\n' +
      '10² m: ~~1.200 €~~ 950 €\n\n(A picture)(A chart)\n\nAnn pays\n\n' +
      '~~Pets~~ No smoking\n\n~~14 days~~ 30 days',
  );
});

test('a sheet says what is hidden or struck out, and what stands beside its cells', async () => {
  const cell = (place: string, value: string, style = 0) =>
    `<c r="${place}" s="${style}" t="str"><v>${value}</v></c>`;
  // The cell's style is struck out. The first run has no look of its own and takes that of the
  // cell, while the second brings its own, without a strike.
  const partlyStruck =
    '<c r="A5" s="1" t="inlineStr"><is><r><t>red</t></r><r><rPr><b/></rPr><t> white</t></r></is></c>';
  // The anchor of the picture counts from zero, so column 1 and row 2 mean B3. The sheet has no
  // row 3, so one has to be made for it. The note of C4 has a line break, which would tear its row
  // apart if it weren't turned into a space.
  const bytes = await pack({
    'xl/workbook.xml': `<workbook ${RELATIONS}><sheets><sheet name="Bill" r:id="a"/>
      <sheet name="Costs" state="veryHidden" r:id="b"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations({ a: 'worksheets/a.xml', b: 'worksheets/b.xml' }),
    'xl/styles.xml': `<styleSheet><fonts><font/><font><strike/></font></fonts>
      <cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs></styleSheet>`,
    'xl/worksheets/a.xml': `<worksheet><cols><col min="2" max="2" hidden="1"/></cols><sheetData>
      <row r="1">${cell('A1', 'Tea')}${cell('B1', 'Cost')}${cell('C1', 'Price')}</row>
      <row r="2" hidden="1">${cell('A2', 'green')}${cell('B2', '4')}${cell('C2', '8')}</row>
      <row r="4">${cell('A4', 'black')}${cell('B4', '3')}${cell('C4', '7', 1)}</row>
      <row r="5">${partlyStruck}</row></sheetData></worksheet>`,
    'xl/worksheets/b.xml': '<worksheet><sheetData/></worksheet>',
    'xl/worksheets/_rels/a.xml.rels': relations({
      comments: '../notes.xml',
      drawing: '../drawing.xml',
    }),
    'xl/notes.xml': `<comments><commentList><comment ref="C4"><text><r><t>Ann:
</t></r><r><t>cancelled</t></r></text></comment></commentList></comments>`,
    'xl/drawing.xml': `<wsDr><twoCellAnchor><from><col>1</col><row>2</row></from><pic><a:blip/></pic></twoCellAnchor></wsDr>`,
  });
  // What is hidden is marked but not left out, as sums may depend on it. The hidden column is
  // named once, in the first row, and the hidden row has "hidden" in place of "row" before its
  // number.
  expect((await textOf('bill.xlsx', bytes))?.split('\n')).toEqual([
    '--- Sheet Bill (1 hidden row)',
    'row1\tTea\tCost (hidden column)\tPrice',
    'hidden2\tgreen\t4\t8',
    'row3\t\t(A picture)',
    'row4\tblack\t3\t~~7~~ (note: Ann: cancelled)',
    'row5\t~~red~~ white',
    '--- Sheet Costs (a hidden sheet)',
  ]);
});
