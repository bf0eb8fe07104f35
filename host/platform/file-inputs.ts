import type { CDPSession, Protocol } from 'puppeteer-core';
import { texts } from '#host/texts/index.ts';
import type { DrawnLayer } from './drawn-over-page/contract.ts';
import { ignoreGone } from './ignore-gone.ts';

/** Answers the file inputs of a page with a dialog of ours, in place of the browser's own. */
export async function answerFileInputs(
  session: CDPSession,
  dialogs: () => Pick<DrawnLayer, 'chooseFiles' | 'chooseFolder'> | null,
): Promise<void> {
  async function answer({ backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent) {
    const attributes = await readAttributes(session, backendNodeId);
    const action = texts.open;
    if (attributes.has('webkitdirectory')) {
      const folder = await dialogs()?.chooseFolder({ title: texts.chooseFolder, action });
      if (folder) await session.send('DOM.setFileInputFiles', { files: [folder], backendNodeId });
      return;
    }
    const multiple = mode === 'selectMultiple';
    const title = multiple ? texts.chooseFiles : texts.chooseFile;
    const extensions = acceptedExtensions(attributes.get('accept'));
    const files = await dialogs()?.chooseFiles({ title, action, extensions, multiple });
    if (files) await session.send('DOM.setFileInputFiles', { files, backendNodeId });
  }
  session.on('Page.fileChooserOpened', (chooser) => ignoreGone(answer(chooser)));
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
}

async function readAttributes(
  session: CDPSession,
  backendNodeId?: number,
): Promise<Map<string, string>> {
  const { node } = await session.send('DOM.describeNode', { backendNodeId });
  // Names and values take turns.
  const { attributes = [] } = node;
  const names = attributes.filter((_, index) => index % 2 === 0);
  return new Map(names.map((name, index) => [name, attributes[index * 2 + 1] ?? '']));
}

/** Undefined unless an input accepts nothing but a list of extensions. */
function acceptedExtensions(accept = ''): string[] | undefined {
  const types = accept.split(',').map((type) => type.trim());
  return types.every((type) => /^\.[\w.]+$/.test(type))
    ? types.map((type) => type.slice(1))
    : undefined;
}
