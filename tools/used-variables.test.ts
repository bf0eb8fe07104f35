import { expect, test } from 'vitest';
import { variablesIn } from './used-variables.mjs';

test("variables are found in a source's styles and in its classes", () => {
  const source = `
    <i className="hover:bg-ds-bg-error-subtle-hover/40 text-(--text-body) stroke-ds-icon-inverse!" />
    { color: 'var(--ds-ink-default-default)', '--tag-fill': 'red' }`;
  expect(variablesIn(source)).toEqual([
    '--ds-bg-error-subtle-hover',
    '--text-body',
    '--ds-icon-inverse',
    '--ds-ink-default-default',
    '--tag-fill',
  ]);
});
