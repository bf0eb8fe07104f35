import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';

const REGULAR_FILE = 0o100644;

/**
 * Packs a ZIP archive, such as an office document. Files are not executable unless `modes` say so.
 */
export function pack(
  files: Record<string, string | Buffer>,
  modes: Record<string, number> = {},
): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [path, content] of Object.entries(files)) {
    zip.addBuffer(Buffer.from(content), path, { mode: modes[path] ?? REGULAR_FILE });
  }
  zip.end();
  return buffer(zip.outputStream);
}

const KINDS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
/** The attribute that a part needs for its references to other parts. */
export const RELATIONS = `xmlns:r="${KINDS}"`;

/** The list of the parts that another one refers to, by reference id. That is also their kind. */
export function relations(targets: Record<string, string>): string {
  const list = Object.entries(targets).map(
    ([id, target]) => `<Relationship Id="${id}" Type="${KINDS}/${id}" Target="${target}"/>`,
  );
  return `<Relationships>${list.join('')}</Relationships>`;
}
