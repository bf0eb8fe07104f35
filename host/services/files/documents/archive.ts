import { posix } from 'node:path';
import { type Entry, fromBufferPromise } from 'yauzl';
import { childrenOf, parseXml, type XmlElement } from './xml.ts';

const MAXIMUM_UNPACKED_BYTES = 200 * 1024 * 1024;
/** A hundred thousand cells, or more than a slide ever has; the page could show no more anyway. */
const MAXIMUM_XML_BYTES = 4 * 1024 * 1024;

export type Archive = Awaited<ReturnType<typeof openArchive>>;

/** The parts of an office document. Fails when it unpacks to more than any real one does. */
export async function openArchive(content: Buffer) {
  const zip = await fromBufferPromise(content, { lazyEntries: true });
  const entries = new Map<string, Entry>();
  let size = 0;
  for await (const entry of zip.eachEntry()) {
    size += entry.uncompressedSize;
    if (size > MAXIMUM_UNPACKED_BYTES) throw new Error('The document unpacks to too much');
    entries.set(entry.fileName, entry);
  }

  async function read(name: string, limit = Number.POSITIVE_INFINITY): Promise<Buffer> {
    const entry = entries.get(name);
    if (!entry) throw new Error(`The document has no part ${name}`);
    const chunks: Buffer[] = [];
    let length = 0;
    // The stream fails as soon as it gives more than the entry's size said.
    for await (const chunk of await zip.openReadStreamPromise(entry)) {
      chunks.push(chunk);
      length += chunk.length;
      if (length >= limit) break;
    }
    return Buffer.concat(chunks);
  }

  async function readXml(name: string): Promise<{ root: XmlElement; isWhole: boolean }> {
    const bytes = await read(name, MAXIMUM_XML_BYTES);
    const isWhole = bytes.length === entries.get(name)?.uncompressedSize;
    const text = bytes.toString('utf8');
    // What was being read when the limit came would be a torn element.
    return { root: parseXml(isWhole ? text : text.slice(0, text.lastIndexOf('<'))), isWhole };
  }

  return {
    has: (name: string) => entries.has(name),
    read,
    readXml,

    /** The names of the parts that a part refers to, by the reference's id. */
    async relations(name: string): Promise<Map<string, string>> {
      const { dir, base } = posix.parse(name);
      const list = `${dir}/_rels/${base}.rels`;
      if (!entries.has(list)) return new Map();
      const { root } = await readXml(list);
      return new Map(
        childrenOf(root, 'Relationship')
          .filter(({ attributes }) => attributes.TargetMode !== 'External')
          .map(({ attributes: { Id = '', Target = '' } }) => [
            Id,
            posix.resolve('/', dir, Target).slice(1),
          ]),
      );
    },

    /** Unpacks everything once, so that no size given in the archive is a lie. */
    async verify(): Promise<void> {
      for (const entry of entries.values()) {
        for await (const _ of await zip.openReadStreamPromise(entry));
      }
    },
  };
}
