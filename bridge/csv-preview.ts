import { PreviewLimits } from './preview-limits.ts';
import type { CsvPreview } from './records.ts';

/** Spreadsheet programs may write a first line that only says what separates the columns. */
const SEPARATOR_LINE = /^\uFEFF?sep=(.)\r?\n/i;

/** Parses the first rows and columns of a table from the text of its first `bytesRead` bytes. */
export async function parseCsvPreview(
  text: string,
  { bytesRead, totalBytes }: Pick<CsvPreview, 'bytesRead' | 'totalBytes'>,
): Promise<CsvPreview> {
  // Loaded on demand, because neither side needs it at startup.
  const { default: Papa } = await import('papaparse');
  const { csvRows, csvColumns } = PreviewLimits;
  // One row for the column names, and one extra to find out whether there are more.
  const mostLines = csvRows + 2;
  const lines: string[][] = [];
  // Without a delimiter, Papa Parse finds it out.
  const [separatorLine = '', delimiter = ''] = SEPARATOR_LINE.exec(text) ?? [];
  Papa.parse<string[]>(text.slice(separatorLine.length), {
    delimiter,
    skipEmptyLines: true,
    // Papa Parse's own limit counts the empty lines, too.
    step({ data }, parser) {
      lines.push(data);
      if (lines.length === mostLines) parser.abort();
    },
  });
  const [names = [], ...rows] = lines;
  // Rows may have more values than there are names.
  const width = Math.max(names.length, ...rows.map((row) => row.findLastIndex(Boolean) + 1));
  const columns = Array.from({ length: Math.min(width, csvColumns) }, (_, at) => names[at] ?? '');
  return {
    kind: 'csv',
    columns,
    rows: rows.slice(0, csvRows).map((row) => columns.map((_, index) => clipCsvCell(row[index]))),
    truncated:
      (totalBytes !== null && bytesRead < totalBytes) ||
      rows.length > csvRows ||
      width > csvColumns,
    rowLimit: csvRows,
    columnLimit: csvColumns,
    bytesRead,
    totalBytes,
  };
}

function clipCsvCell(value: unknown): string {
  const text = String(value ?? '');
  const limit = PreviewLimits.csvCellCharacters;
  return text.length > limit ? `${text.slice(0, limit)}…` : text;
}
