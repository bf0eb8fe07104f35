/** What the page sends back as it came: Space profiles, parameters of models, and facts about notes. */
const AS_RECEIVED = ['document', 'encrypted_config', 'priority', 'sensitivity', 'source_refs'];

/** Reads what a service has sent. Some write null where others leave a field out. */
export function readJson(text: string): unknown {
  return withoutNulls(JSON.parse(text));
}

function withoutNulls(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.filter((item) => item !== null).map(withoutNulls);
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    if (AS_RECEIVED.includes(key)) continue;
    if (record[key] === null) delete record[key];
    else record[key] = withoutNulls(record[key]);
  }
  return record;
}
