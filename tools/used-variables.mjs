import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const page = fileURLToPath(new URL('../page', import.meta.url));

/**
 * Tells the built page which variables of a theme it uses, so that it sets no others. There are thousands,
 * and the browser copies all that are set for each element that has a variable of its own.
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
 * A colour is named by its variable or by a class, such as `bg-ds-accent-default-default`.
 * @param {string} source
 */
export function variablesIn(source) {
  const names = source.match(/--[a-z][\w-]*|\bds-[\w-]+/g) ?? [];
  return names.map((name) => (name.startsWith('--') ? name : `--${name}`));
}
