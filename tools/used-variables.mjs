import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const page = fileURLToPath(new URL('../page', import.meta.url));

/**
 * Tells the built page which of a theme's variables it uses, so that it doesn't set the others.
 * There are thousands, and browsers copy all of them for each element that sets a variable itself.
 * @returns {import('vite').Plugin}
 */
export function usedVariables() {
  return {
    name: 'used-variables',
    apply: 'build',
    load(id) {
      if (!id.endsWith('/kit/theme/used-variables.ts')) return null;
      return `export const usedVariables = new Set(${JSON.stringify(findUsedVariables())});`;
    },
  };
}

function findUsedVariables() {
  const names = readdirSync(page, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.(css|tsx?)$/.test(file))
    .flatMap((file) => variablesIn(readFileSync(join(page, file), 'utf8')));
  return [...new Set(names)].sort();
}

/**
 * Finds variables by their own names and by classes such as `bg-ds-accent-default-default`.
 * @param {string} source
 */
export function variablesIn(source) {
  const names = source.match(/--[a-z][\w-]*|\bds-[\w-]+/g) ?? [];
  return names.map((name) => (name.startsWith('--') ? name : `--${name}`));
}
