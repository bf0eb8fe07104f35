import { posix } from 'node:path';
import { type Entry, fromBufferPromise } from 'yauzl';
import { childrenOf, parseXml, type XmlElement } from './xml.ts';

/** Older office documents begin with it, and so do those that a password protects. */
const OLD_SIGNATURE = Buffer.from('D0CF11E0', 'hex');
/** Begins the last part of a ZIP file, which has this length and then a comment. */
const END_SIGNATURE = Buffer.from('PK\x05\x06');
const END_LENGTH = 22;
const MAXIMUM_UNPACKED_BYTES = 200 * 1024 * 1024;

export type Archive = Awaited<ReturnType<typeof openArchive>>;

/**
 * Opens the parts of an office document. Fails when it unpacks to more than any real document
 * would. Of each XML part, only the first `xmlLimit` bytes are read.
 */
export async function openArchive(content: Buffer, xmlLimit = Number.POSITIVE_INFINITY) {
  if (content.subarray(0, OLD_SIGNATURE.length).equals(OLD_SIGNATURE)) {
    throw new Error('The document is protected by a password, or in an older format');
  }
  const zip = await fromBufferPromise(withoutRest(content), { lazyEntries: true });
  const entries = new Map<string, Entry>();
  let size = 0;
  for await (const entry of zip.eachEntry()) {
    size += entry.uncompressedSize;
    if (size > MAXIMUM_UNPACKED_BYTES) throw new Error('The document is too large when unpacked');
    entries.set(entry.fileName, entry);
  }

  async function read(name: string, limit = Number.POSITIVE_INFINITY): Promise<Buffer> {
    const entry = entries.get(name);
    if (!entry) throw new Error(`The document has no part ${name}`);
    const chunks: Buffer[] = [];
    let length = 0;
    // The stream fails as soon as it exceeds the size given in the archive.
    for await (const chunk of await zip.openReadStreamPromise(entry)) {
      chunks.push(chunk);
      length += chunk.length;
      if (length >= limit) break;
    }
    return Buffer.concat(chunks);
  }

  async function readXml(name: string): Promise<{ root: XmlElement; isWhole: boolean }> {
    const bytes = await read(name, xmlLimit);
    const isWhole = bytes.length === entries.get(name)?.uncompressedSize;
    const text = bytes.toString('utf8');
    // The limit may have cut an element in two.
    return { root: parseXml(isWhole ? text : text.slice(0, text.lastIndexOf('<'))), isWhole };
  }

  async function readRelations(name: string) {
    const { dir, base } = posix.parse(name);
    const list = posix.join(dir, '_rels', `${base}.rels`);
    if (!entries.has(list)) return [];
    const { root } = await readXml(list);
    return childrenOf(root, 'Relationship')
      .filter(({ attributes }) => attributes.TargetMode !== 'External')
      .map(({ attributes: { Id = '', Type = '', Target = '' } }) => ({
        id: Id,
        kind: posix.basename(Type),
        part: posix.resolve('/', dir, Target).slice(1),
      }));
  }

  /** Those of a long text can be many, and are asked for again and again. */
  const known = new Map<string, ReturnType<typeof readRelations>>();

  /** Lists the parts to which a part refers. The whole document is the part without a name. */
  function listRelations(name: string) {
    const relations = known.get(name) ?? readRelations(name);
    known.set(name, relations);
    return relations;
  }

  return {
    has: (name: string) => entries.has(name),
    read,
    readXml,

    /** Returns the names of the parts that a part refers to, by reference id. */
    async relations(name: string): Promise<Map<string, string>> {
      return new Map((await listRelations(name)).map(({ id, part }) => [id, part]));
    },

    /** Returns the names of the parts of a kind, such as "footnotes", that a part refers to. */
    async related(name: string, kind: string): Promise<string[]> {
      const found = (await listRelations(name)).filter((relation) => relation.kind === kind);
      return found.map(({ part }) => part).filter((part) => entries.has(part));
    },
  };
}

/** Some programs add a line break, for example. */
function withoutRest(content: Buffer): Buffer {
  const end = content.lastIndexOf(END_SIGNATURE);
  if (end < 0 || end + END_LENGTH > content.length) return content;
  return content.subarray(0, end + END_LENGTH + content.readUInt16LE(end + END_LENGTH - 2));
}
