import { readFile } from 'node:fs/promises';

/** Loads all programs of this version, and the packages that they need later, but starts none. */
export async function loadPrograms(folder: URL): Promise<void> {
  const contents = await readFile(new URL('contents.json', folder), 'utf8');
  const { programs, packages } = JSON.parse(contents) as Record<'programs' | 'packages', string[]>;
  for (const name of programs) await import(new URL(name, folder).href);
  for (const name of packages) await import(name);
}
