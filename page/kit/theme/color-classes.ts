import plugin from 'tailwindcss/plugin';
import { buildThemeContract } from './build-contract.ts';
import { getCompiledTheme } from './theme.ts';

/** Makes every colour of a theme a class: `--ds-x` is `text-ds-x`, `bg-ds-x`, `border-ds-x`… */
export default plugin(() => {}, {
  theme: { extend: { colors: colorClassNames() } },
});

function colorClassNames(): Record<string, string> {
  const { cssVariables } = getCompiledTheme(buildThemeContract('light'));
  return Object.fromEntries(
    Object.keys(cssVariables)
      .filter((variable) => variable.startsWith('--ds-'))
      .map((variable) => [variable.slice(2), `var(${variable})`]),
  );
}
