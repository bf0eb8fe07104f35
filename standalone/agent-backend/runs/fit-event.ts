/**
 * In characters of JSON. The page drops a run whose event is longer, including about 2 KB around
 * the data.
 */
const MOST_CHARACTERS = 131_072 - 2048;

/** Returns the data, with long texts and lists shortened if necessary to fit into one event. */
export function fitEvent<Data>(data: Data): Data {
  let fitting = data;
  for (let most = 65_536; JSON.stringify(fitting).length > MOST_CHARACTERS; most /= 2) {
    fitting = cut(data, most) as Data;
  }
  return fitting;
}

/** Shortens each text to `most` characters, and each list or record to as many items as fit. */
function cut(value: unknown, most: number): unknown {
  if (typeof value === 'string') return value.length > most ? `${value.slice(0, most)}…` : value;
  if (Array.isArray(value)) return value.slice(0, most / 64).map((item) => cut(item, most));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).slice(0, most / 64);
  return Object.fromEntries(entries.map(([key, item]) => [key, cut(item, most)]));
}
