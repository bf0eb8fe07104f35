/*
 * Builds small office documents in memory and compares the HTML that convertDocument makes of
 * them. The helpers hold the parts that a format needs, so a test supplies only the XML it is
 * about, which `pack` turns into the bytes of an archive. The last test skips documents and runs
 * convertInWorker with tiny scripts, to check how a worker's answer, error or early end reaches
 * the caller.
 */
import { expect, test } from 'vitest';
import { DRAWINGS } from '#documents/drawings.ts';
import { pack, RELATIONS, relations } from '#documents/testing.ts';
import { convertDocument } from './convert.ts';
import { convertInWorker } from './index.ts';

const OFFICE = 'http://schemas.openxmlformats.org';

/**
 * Both sheets refer to the same part, so if the hidden one were shown, its table would appear
 * twice. `sheetData` is inserted as raw XML, and `more` can add parts or replace those above it.
 */
const workbook = (sheetData: string, more: Record<string, string> = {}) =>
  pack({
    'xl/workbook.xml': `<x:workbook ${RELATIONS}><x:sheets>
      <x:sheet name="Q1 &lt;b&gt;" sheetId="1" r:id="rId9"/>
      <x:sheet name="Notes" sheetId="2" state="hidden" r:id="rId9"/></x:sheets></x:workbook>`,
    'xl/_rels/workbook.xml.rels': relations({ rId9: '/xl/worksheets/sheet1.xml' }),
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${sheetData}</sheetData></worksheet>`,
    ...more,
  });

// The `s` of a cell is an index into `cellXfs`: 1 leads to the built-in format 14, 2 to the custom
// format 164. Day 45292 is January 1, 2024, and the fraction .75 is 18:00. The first row has no B1
// and C1, which must become empty cells to keep D1 in its column. The reading in `rPh` isn't part
// of the shared string.
test('a workbook becomes one table per visible sheet, with cells formatted as in it', async () => {
  const content = await workbook(
    `<row><c r="A1" t="s"><v>0</v></c><c r="D1"><v>0.30000000000000004</v></c></row>
     <row><c r="A2" t="inlineStr"><is><t>&lt;i&gt;
b</t></is></c><c r="B2" s="1"><v>45292</v></c>
       <c r="C2" s="2"><v>45292.75</v></c><c r="D2" t="b"><v>1</v></c></row>`,
    {
      'xl/sharedStrings.xml': `<sst><si><r><t>Sales </t></r><r><t xml:space="preserve">&amp; more</t></r>
        <rPh><t>reading</t></rPh></si></sst>`,
      'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="[Red]dd.mm.yy hh:mm"/>
        </numFmts><cellXfs><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="164"/></cellXfs></styleSheet>`,
    },
  );
  expect(await convertDocument('xlsx', content)).toBe(
    '<h2>Q1 &lt;b&gt;</h2>\n<table><tbody>' +
      '<tr><td>Sales &amp; more</td><td></td><td></td><td>0.3</td></tr>' +
      '<tr><td>&lt;i&gt;<br>b</td><td>1/1/2024</td><td>01.01.24 18:00</td><td>TRUE</td></tr>' +
      '</tbody></table>',
  );
});

// The last two values are the texts expected for en-US and de-AT, in the order in which the test
// converts. `[h]` counts hours beyond a day, so 1.5 days are 36:00. A format that can't be
// understood, such as `[[[`, leaves the plain number.
test.each([
  ['0.0%', 0.256, '25.6%', '25,6%'],
  ['#,##0.00 "€"', 1234.5, '1,234.50 €', '1.234,50 €'],
  ['[h]:mm', 1.5, '36:00', '36:00'],
  ['General', 4006381333931, '4006381333931', '4006381333931'],
  ['[[[', 5, '5', '5'],
])('a cell of the format %s shows %d as usual in each country', async (format, value, ...shown) => {
  // The format is put into an XML attribute, which its own quotes would end.
  const styles = `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="${format.replaceAll('"', '&quot;')}"/>
    </numFmts><cellXfs><xf numFmtId="164"/></cellXfs></styleSheet>`;
  const cell = `<row r="1"><c r="A1" s="0"><v>${value}</v></c></row>`;
  const content = await workbook(cell, { 'xl/styles.xml': styles });
  const cells = ['en-US', 'de-AT'].map(async (locale) =>
    /<td>(.*)<\/td>/.exec(await convertDocument('xlsx', content, locale))?.at(1),
  );
  expect(await Promise.all(cells)).toEqual(shown);
});

// These are 180,000 cells, more than the 100,000 that convertSheets asks for, and about 4.8 MB of
// XML, more than its limit of 4 MiB. The end of the pattern makes sure that the last row kept is
// whole and that the note comes after it.
test('a huge sheet is shortened to what a page can show, with a note', async () => {
  const row = '<row><c><v>1234567</v></c><c><v>1234567</v></c></row>';
  const html = await convertDocument('xlsx', await workbook(row.repeat(90_000)));
  expect(html.length).toBeLessThan(5_000_000);
  expect(html).toMatch(/<td>1234567<\/td><\/tr><tr><td>…<\/td><\/tr><\/tbody><\/table>$/);
});

// The presentation lists rId2 first, so slide2.xml must come before slide1.xml whatever their
// names say. The equation exists only in the `Choice`, since the `Fallback` holds just a space.
// The picture isn't a real one: its type comes from the name, and "cG5n" is "png" in Base64.
test('slides are shown in presentation order, with their tables, pictures and equations', async () => {
  const paragraph = (...runs: string[]) =>
    `<a:p>${runs.map((run) => `<a:r><a:t>${run}</a:t></a:r>`).join('<a:br/>')}</a:p>`;
  const slide = (shapes: string) =>
    `<p:sld ${RELATIONS}><p:cSld><p:spTree>${shapes}</p:spTree></p:cSld></p:sld>`;
  const content = await pack({
    'ppt/presentation.xml': `<p:presentation ${RELATIONS}><p:sldIdLst>
      <p:sldId id="256" r:id="rId2"/><p:sldId r:id="rId1" id="257"/></p:sldIdLst></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relations({
      rId1: 'slides/slide1.xml',
      rId2: 'slides/slide2.xml',
    }),
    'ppt/slides/slide2.xml': slide(`<p:sp><p:nvSpPr><p:nvPr><p:ph type="title"/></p:nvPr></p:nvSpPr>
      <p:txBody>${paragraph('Plan &lt;script&gt;')}</p:txBody></p:sp>
      <p:grpSp><p:sp><p:txBody>${paragraph('one', 'two')}</p:txBody></p:sp></p:grpSp>`),
    'ppt/slides/slide1.xml': slide(`<p:graphicFrame><a:graphic><a:tbl><a:tr>
      <a:tc><a:txBody>${paragraph('cell')}</a:txBody></a:tc></a:tr></a:tbl></a:graphic></p:graphicFrame>
      <p:pic><p:blipFill><a:blip r:embed="rId5"/></p:blipFill></p:pic>
      <mc:AlternateContent><mc:Choice><p:sp><p:txBody><a:p><a:r><a:t>Take 2</a:t></a:r><a14:m><m:oMath>
      <m:f><m:num><m:r><m:t>1</m:t></m:r></m:num><m:den><m:r><m:t>3</m:t></m:r></m:den></m:f></m:oMath></a14:m></a:p>
      </p:txBody></p:sp></mc:Choice><mc:Fallback><p:sp><p:txBody>${paragraph(' ')}</p:txBody></p:sp></mc:Fallback>
      </mc:AlternateContent><p:graphicFrame><a:graphic><a:graphicData uri="${OFFICE}/drawingml/2006/chart"/></a:graphic>
      </p:graphicFrame>`),
    'ppt/slides/_rels/slide1.xml.rels': relations({ rId5: '../media/image1.png' }),
    'ppt/media/image1.png': 'png',
  });
  const inGerman = { ...DRAWINGS, chart: '(Ein Diagramm)' };
  expect(await convertDocument('pptx', content, 'de', inGerman)).toBe(
    '<div><h2>Plan &lt;script&gt;</h2><p>one<br>two</p></div>\n' +
      '<div><table><tbody><tr><td>cell</td></tr></tbody></table>' +
      '<p><img src="data:image/png;base64,cG5n" alt=""></p><p>Take 2 1/3</p>' +
      '<p>(Ein Diagramm)</p></div>',
  );
});

/**
 * `text` goes into the XML unescaped, so a test can close the text element and add markup of its
 * own.
 */
const letter = (text: string) => ({
  '[Content_Types].xml': `<Types xmlns="${OFFICE}/package/2006/content-types">
    <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
    <Default Extension="xml" ContentType="application/xml"/></Types>`,
  '_rels/.rels': `<Relationships xmlns="${OFFICE}/package/2006/relationships"><Relationship Id="a"
    Type="${OFFICE}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
  'word/document.xml': `<w:document xmlns:w="${OFFICE}/wordprocessingml/2006/main"><w:body><w:p><w:r>
    <w:t>${text}</w:t></w:r></w:p></w:body></w:document>`,
});

test('a letter becomes text, even if a line break follows its file', async () => {
  const content = Buffer.concat([await pack(letter('Dear &lt;b&gt; Ann')), Buffer.from('\r\n')]);
  expect(await convertDocument('docx', content)).toBe('<p>Dear &lt;b&gt; Ann</p>');
});

// Each helper first closes the elements that `letter` has open and opens them again at its end, so
// the pieces can be joined in any order. The list's result counts from 0, so 1 chooses "milk". An
// empty `checked` element means ticked, and a box without one is not.
test('a form shows its ticks, what is chosen, and what is struck out or raised', async () => {
  const box = (
    setting: string,
  ) => `</w:t><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox>${setting}</w:checkBox>
    </w:ffData></w:fldChar><w:instrText>FORMCHECKBOX</w:instrText><w:fldChar w:fldCharType="end"/><w:t>`;
  const look = (setting: string, text: string) =>
    `</w:t></w:r><w:r><w:rPr>${setting}</w:rPr><w:t>${text}</w:t></w:r><w:r><w:t>`;
  const raised = look('<w:vertAlign w:val="superscript"/>', '2');
  const list = `</w:t><w:fldChar w:fldCharType="begin"><w:ffData><w:ddList><w:result w:val="1"/><w:listEntry w:val="tea"/>
    <w:listEntry w:val="milk"/></w:ddList></w:ffData></w:fldChar><w:fldChar w:fldCharType="end"/><w:t>`;
  const text = `${list}${box('<w:checked/>')}9 m${raised}${box('')}${look('<w:dstrike/>', '8 m')}`;
  expect(await convertDocument('docx', await pack(letter(text)))).toBe(
    '<p>milk☒9 m<span style="vertical-align: super; font-size: smaller">2</span>☐' +
      '<span style="text-decoration: line-through">8 m</span></p>',
  );
});

// Cells hold the column's number followed by the row's, so 21 is B1. Without column A and row 2,
// only 21 and 23 remain. The string closes `sheetData` and opens it again because `cols` has to
// stand outside it, in a place that `workbook` doesn't offer.
test('hidden rows and columns of a sheet stay hidden', async () => {
  const row = (number: number, more = '') =>
    `<row r="${number}" ${more}><c r="A${number}"><v>1${number}</v></c><c r="B${number}"><v>2${number}</v></c></row>`;
  const rows = `${row(1)}${row(2, 'hidden="1"')}${row(3)}</sheetData><cols><col min="1" max="1" hidden="true"/></cols><sheetData>`;
  expect(await convertDocument('xlsx', await workbook(rows))).toMatch(
    '<tr><td>21</td></tr><tr><td>23</td></tr></tbody>',
  );
});

test('many escaped characters don’t fail', async () => {
  const cell = '<c t="inlineStr"><is><t>&amp;&#65;</t></is></c>';
  const html = await convertDocument('xlsx', await workbook(`<row>${cell.repeat(5000)}</row>`));
  // Splitting at 5,000 matching cells gives 5,001 pieces.
  expect(html.split('<td>&amp;A</td>')).toHaveLength(5001);
});

test('archives that are too large when unpacked fail, even if they claim otherwise', async () => {
  const bomb = { ...letter('text'), 'word/document.xml': Buffer.alloc(201 * 1024 * 1024) };
  const packed = await pack(bomb);
  await expect(convertDocument('docx', packed)).rejects.toThrow('too large when unpacked');

  // Replaces the true size with 9 wherever the archive states it, as a little-endian number of 32
  // bits. Each write removes a match, so searching from the start again finds the next one until
  // none is left. The declared sizes then look small, and the failure can only come from
  // unpacking. This changes `packed` itself, so the check above must be finished first.
  const size = Buffer.alloc(4);
  size.writeUInt32LE(201 * 1024 * 1024);
  for (let at = packed.indexOf(size); at !== -1; at = packed.indexOf(size))
    packed.writeUInt32LE(9, at);
  await expect(convertDocument('docx', packed)).rejects.toThrow('too many bytes');
});

test.each([
  [
    'gives its answer',
    'parentPort.postMessage(workerData.type + workerData.content.length)',
    'doc3',
  ],
  ['is damaged', 'throw new Error("damaged")', 'damaged'],
  ['ends without an answer', 'process.exit()', 'ended'],
])('the outcome of a conversion that %s', async (_, code, expected) => {
  // The script is loaded from a data URL as a module, so it has to import what it uses. The first
  // one answers with the type and the content's length, "doc" and 3, which shows that both arrive
  // in the worker.
  const imports = 'import { parentPort, workerData } from "node:worker_threads";';
  const script = new URL(`data:text/javascript,${encodeURIComponent(imports + code)}`);
  const work = convertInWorker(script, 'doc', Buffer.from('abc'));
  // Turns a failure into its message, so that answers and errors can be compared in the same way.
  expect(await work.catch((error) => error.message)).toContain(expected);
});
