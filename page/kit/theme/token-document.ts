/*
 * Resolves inheritance in token trees, lists their tokens and fills in references. Inheritance has
 * to come first, because flattening passes over `$extends` and would miss the inherited tokens.
 * References are replaced one value at a time, through a lookup that the caller supplies. None of
 * the functions changes the document it is given.
 */
import { isRecord } from '#api/json.ts';

/**
 * Design-token documents: trees of records in which a record with `$value` is a token, every other
 * one a group, and `$extends` names a record to inherit from.
 */
export type DesignTokenDocument = Record<string, unknown>;

export interface FlatToken {
  /** Segments joined by ".". */
  path: string;
  /**
   * As written in the document, so it may still contain references.
   */
  value: unknown;
  /**
   * Present only if the token itself has a textual `$type`; a group's type isn't passed down.
   */
  type?: string;
  extensions?: Record<string, unknown>;
}

/** Resolves all inheritance in the document. */
export function resolveTokenExtends(document: DesignTokenDocument): DesignTokenDocument {
  const root = structuredClone(document);
  // Holds the links being followed at the moment, not all those seen, so that several groups may
  // extend the same target.
  const activeLinks = new Set<string>();

  const walk = (value: unknown, path: string): unknown => {
    if (!isRecord(value)) return value;
    if (typeof value.$extends !== 'string') {
      return Object.fromEntries(
        Object.entries(value).map(([name, member]) => [
          name,
          walk(member, path ? `${path}.${name}` : name),
        ]),
      );
    }
    const targetPath = value.$extends.trim().replace(/^\{/, '').replace(/\}$/, '');
    const link = `${path} > ${targetPath}`;
    if (activeLinks.has(link)) throw new Error(`Circular $extends detected at "${path}"`);
    activeLinks.add(link);
    const target = lookupTokenPath(root, targetPath);
    if (!isRecord(target)) {
      throw new Error(`$extends target "${targetPath}" not found for "${path}"`);
    }
    // The target is resolved before merging, so inheritance can run through several levels. The
    // link must stay active meanwhile, or a circle would recurse without end.
    const merged = mergeTokenDocuments(walk(target, targetPath), value);
    activeLinks.delete(link);
    // Members that the target lacks were copied with their own `$extends`; this second walk
    // resolves those.
    return walk(merged, path);
  };

  return walk(root, '') as DesignTokenDocument;
}

/** Merges the other document into the base, record by record. */
function mergeTokenDocuments(base: unknown, over: unknown): unknown {
  // Only two records are merged; in any other case the overriding value replaces the base
  // entirely.
  if (!isRecord(base) || !isRecord(over)) return structuredClone(over);
  const merged: DesignTokenDocument = structuredClone(base);
  for (const [name, value] of Object.entries(over)) {
    if (name === '$extends') continue;
    merged[name] = mergeTokenDocuments(merged[name], value);
  }
  return merged;
}

function lookupTokenPath(document: DesignTokenDocument, path: string): unknown {
  let value: unknown = document;
  for (const segment of path.split('.')) {
    // Empty segments are skipped: "a..b" means "a.b", and an empty path gives the whole document.
    if (!segment) continue;
    // Own members only, so a segment such as "constructor" doesn't find a built-in property.
    if (!isRecord(value) || !Object.hasOwn(value, segment)) return undefined;
    value = value[segment];
  }
  return value;
}

export function flattenTokenDocument(document: DesignTokenDocument): FlatToken[] {
  const tokens: FlatToken[] = [];
  const walk = (record: DesignTokenDocument, path: string) => {
    // The presence of the name decides, so a token may have null as its value. Records inside a
    // token aren't searched.
    if ('$value' in record) {
      const { $value: value, $type: type, $extensions: extensions } = record;
      tokens.push({
        path,
        value,
        ...(typeof type === 'string' && { type }),
        ...(isRecord(extensions) && { extensions }),
      });
      return;
    }
    for (const [name, member] of Object.entries(record)) {
      if (name.startsWith('$') || !isRecord(member)) continue;
      walk(member, path ? `${path}.${name}` : name);
    }
  };
  walk(document, '');
  return tokens;
}

/** Replaces every "{path}" in a text with the result of the lookup. */
export function resolveTokenReferences(value: unknown, lookup: (path: string) => unknown): unknown {
  if (typeof value !== 'string') return value;
  // A missing or null result becomes empty text, and a number becomes its digits. Inserted text
  // isn't searched again, so a reference within it stays as it is.
  return value.replace(/\{([^}]*)\}/g, (_, path: string) => String(lookup(path.trim()) ?? ''));
}
