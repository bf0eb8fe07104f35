declare const template: unique symbol;

/** A request's path whose places in braces have been filled. */
export type FilledPath<Path extends string> = string & { readonly [template]: Path };

/** The paths of a service's request table for one method. */
export type PathOf<Table, Method extends string> = {
  [Name in keyof Table]: Name extends `${Method} ${infer Path}` ? Path : never;
}[keyof Table];

type Places<Path> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Places<Rest>
  : never;

/**
 * Fills the places of a path, for example `at('/runs/{runId}/events', { runId })`. Whatever stands in
 * an id, it stays one part of the path.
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

/** Begins with "?" when anything is left: null and absent values are left out, a list repeats its key. */
export function toQuery(values: unknown): string {
  const parts = Object.entries(values ?? {}).flatMap(([key, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((one) => one !== null && one !== undefined)
      .map((one) => `${encodeURIComponent(key)}=${encodeURIComponent(String(one))}`),
  );
  return parts.length > 0 ? `?${parts.join('&')}` : '';
}

/** Any address in it counts, not only one at its start. */
export function isRelativeRequestPath(path: string): boolean {
  return !path.includes('http://') && !path.includes('https://');
}
