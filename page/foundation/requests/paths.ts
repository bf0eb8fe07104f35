declare const template: unique symbol;

/** A request's path with its placeholders filled in. */
export type FilledPath<Path extends string> = string & { readonly [template]: Path };

/** The paths of a service's request table for one method. */
export type PathOf<Table, Method extends string> = {
  [Name in keyof Table]: Name extends `${Method} ${infer Path}` ? Path : never;
}[keyof Table];

type Places<Path> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Places<Rest>
  : never;

/**
 * Fills in the placeholders of a path, for example `at('/runs/{runId}/events', { runId })`. An id
 * always stays a single segment, whatever characters it contains.
 */
export function at<Path extends string>(
  path: Path,
  places: Record<Places<Path>, string | number>,
  query?: object,
): FilledPath<Path> {
  const filled = path.replace(/\{(\w+)\}/g, (_, name) => {
    const value = String(places[name as Places<Path>]);
    // A browser would take these for the folder itself or the one above, even when encoded.
    if (/^\.{0,2}$/.test(value)) throw new Error(`"${value}" can't be part of a request's path`);
    return encodeURIComponent(value);
  });
  return (filled + toQuery(query)) as FilledPath<Path>;
}

/** Starts with "?" unless it is empty. Skips null and undefined, and repeats the key for a list. */
export function toQuery(values: unknown): string {
  const parts = Object.entries(values ?? {}).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((one) => one !== null && one !== undefined)
      .map((one) => `${encodeURIComponent(key)}=${encodeURIComponent(String(one))}`),
  );
  return parts.length > 0 ? `?${parts.join('&')}` : '';
}

/** False when the path contains an address anywhere, not only at its start. */
export function isRelativeRequestPath(path: string): boolean {
  return !path.includes('http://') && !path.includes('https://');
}
