/** The page's storage for tests outside a browser. */
export function memoryStorage(saved: Record<string, unknown> = {}) {
  const items = new Map(Object.entries(saved).map(([key, value]) => [key, JSON.stringify(value)]));
  return withKeysOf(items, {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
    removeItem: (key: string) => void items.delete(key),
    read: (key: string) => JSON.parse(items.get(key) ?? 'null'),
  });
}

/** A browser lists what is in a storage as the storage's own fields. */
export function withKeysOf<Storage extends object>(items: Map<string, unknown>, storage: Storage) {
  return new Proxy(storage, {
    ownKeys: () => [...items.keys()],
    getOwnPropertyDescriptor: (_, key) => ({
      ...(items.has(String(key)) && { enumerable: true }),
      configurable: true,
    }),
  });
}
