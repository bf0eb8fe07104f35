/*
 * Compiles themes on demand, keeps the results and writes their variables to an element.
 * `applyTheme` goes through `getCompiledTheme`, which has a separate cache for each catalogue
 * object. A catalogue must therefore not be changed in place, or old results would still be
 * returned.
 */
import type { ThemeCatalog } from '#page/foundation/appearance/theme-choice.ts';
import { type CompiledTheme, compileTheme, normalizeThemeContract } from './compiler.ts';
import { THEME_CATALOG, type ThemeContract } from './contract.ts';
import { usedVariables } from './used-variables.ts';

/**
 * Counts for each catalogue separately.
 */
const CACHE_LIMIT = 32;

/** Least recently used first. Unused catalogues are garbage-collected with their themes. */
const caches = new WeakMap<ThemeCatalog, Map<string, CompiledTheme>>();

export function getCompiledTheme(
  contract: ThemeContract,
  catalog: ThemeCatalog = THEME_CATALOG,
): CompiledTheme {
  let cache = caches.get(catalog);
  if (!cache) {
    cache = new Map();
    caches.set(catalog, cache);
  }
  const key = themeCacheKey(contract);
  const theme = cache.get(key) ?? compileTheme(contract, catalog);
  // Removing and adding the key again moves it to the end, as a Map keeps insertion order. Doing
  // so before the size check means that a hit in a full cache leaves 31 entries and drops none,
  // while a miss finds 32 and drops the first.
  cache.delete(key);
  const [oldest] = cache.keys();
  if (cache.size >= CACHE_LIMIT && oldest !== undefined) cache.delete(oldest);
  cache.set(key, theme);
  return theme;
}

function themeCacheKey(contract: ThemeContract): string {
  // Normalized first, so that requests which normalize to the same values share one entry.
  const { mode, themeId, contrast, overrides } = normalizeThemeContract(contract);
  return [mode, themeId, contrast, overrides ? JSON.stringify(overrides) : '-'].join('|');
}

/** Applies what the page uses of the theme to the element and everything in it. */
export function applyTheme(
  contract: ThemeContract,
  element: HTMLElement,
  catalog: ThemeCatalog = THEME_CATALOG,
): CompiledTheme {
  const theme = getCompiledTheme(contract, catalog);
  for (const name in theme.cssVariables) {
    if (usedVariables && !usedVariables.has(name)) continue;
    element.style.setProperty(name, theme.cssVariables[name] ?? null);
  }
  return theme;
}
