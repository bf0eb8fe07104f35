import type { PageFrames } from './page-frames.ts';

export interface FileChoice {
  /** Without dots. Allows every file when absent. */
  extensions?: string[];
  multiple: boolean;
}

/** Shows the browser's own file chooser, which tells a page no paths but the host. */
export async function chooseFiles(
  frames: PageFrames,
  { extensions = [], multiple }: FileChoice,
): Promise<string[] | null> {
  const accept = extensions.map((extension) => `.${extension}`).join();
  const { value: count } = await frames.evaluate(
    `new Promise((resolve) => {
      const input = document.createElement('input');
      input.type = 'file';
      input.multiple = ${multiple};
      input.accept = ${JSON.stringify(accept)};
      input.addEventListener('cancel', () => resolve(0));
      input.addEventListener('change', () => {
        globalThis.quelixChosenFiles = input.files;
        resolve(input.files.length);
      });
      input.click();
    })`,
    { world: 'layer', userGesture: true },
  );
  if (!count) return null;
  const paths = Array.from({ length: count }, (_, index) =>
    frames.pathOfFile(`quelixChosenFiles[${index}]`, 'layer'),
  );
  return Promise.all(paths);
}
