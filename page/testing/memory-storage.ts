/** The page's storage for tests outside a browser. */
export function memoryStorage(saved: Record<string, unknown> = {}) {
  const items = new Map(Object.entries(saved).map(([key, value]) => [key, JSON.stringify(value)]));
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
    removeItem: (key: string) => void items.delete(key),
    read: (key: string) => JSON.parse(items.get(key) ?? 'null'),
  };
}
