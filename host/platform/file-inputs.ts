import type { CDPSession, Protocol } from 'puppeteer-core';
import { texts } from '#host/texts/index.ts';
import type { DrawnLayer } from './drawn-over-page/contract.ts';
import { ignoreGone } from './ignore-gone.ts';

type FileDialogs = Pick<DrawnLayer, 'chooseFiles' | 'chooseFolder'>;

/**
 * Answers the file inputs of a page with a dialog of ours, in place of the browser's own, while they
 * are intercepted. What is chosen counts only if there still are dialogs then.
 */
export function answerFileInputs(session: CDPSession, dialogs: () => FileDialogs | null): void {
  async function answer({ backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent) {
    const attributes = await readAttributes(session, backendNodeId);
    const files = await choose(dialogs(), attributes, mode === 'selectMultiple');
    if (files && dialogs()) await session.send('DOM.setFileInputFiles', { files, backendNodeId });
  }
  session.on('Page.fileChooserOpened', (chooser) => ignoreGone(answer(chooser)));
}

export async function interceptFileInputs(session: CDPSession, enabled: boolean): Promise<void> {
  await session.send('Page.setInterceptFileChooserDialog', { enabled });
}

async function choose(
  dialogs: FileDialogs | null,
  attributes: Map<string, string>,
  multiple: boolean,
): Promise<string[] | null | undefined> {
  const action = texts.open;
  if (attributes.has('webkitdirectory')) {
    const folder = await dialogs?.chooseFolder({ title: texts.chooseFolder, action });
    return folder ? [folder] : null;
  }
  const title = multiple ? texts.chooseFiles : texts.chooseFile;
  const extensions = acceptedExtensions(attributes.get('accept'));
  return dialogs?.chooseFiles({ title, action, extensions, multiple });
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
