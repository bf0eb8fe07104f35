/** The page gives up a run with a longer event, in characters of JSON; some are left for its frame. */
const MOST_CHARACTERS = 131_072 - 2048;

/** The same data, with long texts and lists cut when all of it would not fit into one event. */
export function fitEvent<Data>(data: Data): Data {
  let fitting = data;
  for (let most = 65_536; JSON.stringify(fitting).length > MOST_CHARACTERS; most /= 2) {
    fitting = cut(data, most) as Data;
  }
  return fitting;
}

/** Leaves `most` characters of each text, and as many items of a list or record as have room for theirs. */
function cut(value: unknown, most: number): unknown {
  if (typeof value === 'string') return value.length > most ? `${value.slice(0, most)}…` : value;
  if (Array.isArray(value)) return value.slice(0, most / 64).map((item) => cut(item, most));
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).slice(0, most / 64);
  return Object.fromEntries(entries.map(([key, item]) => [key, cut(item, most)]));
}
