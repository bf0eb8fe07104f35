import type { StateStorage } from 'zustand/middleware';

/** A text that stays in this browser; null without one, or where pages may not keep any. */
export function readKeptText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** The keys of all texts that stay in this browser. */
export function keptKeys(): string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** A JSON list that stays in this browser; empty without one. */
export function readKeptList(key: string): unknown[] {
  try {
    const list: unknown = JSON.parse(readKeptText(key) ?? '[]');
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/**
 * For the records of stores. What the browser has no room for lasts as long as the page. Throws where pages may
 * not keep anything.
 */
export function storageOfRecords(storage = localStorage): StateStorage {
  return {
    getItem: (name) => storage.getItem(name),
    removeItem: (name) => storage.removeItem(name),
    setItem(name, text) {
      if (!keepText(name, text, storage)) {
        console.warn(`The browser has no room to save ${name}`);
      }
    },
  };
}

/**
 * Null removes the text. Returns false if the browser has no room for it, in which case the previous one
 * stays.
 */
export function keepText(key: string, text: string | null, storage?: Storage): boolean {
  try {
    const place = storage ?? localStorage;
    if (text === null) place.removeItem(key);
    else place.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}
