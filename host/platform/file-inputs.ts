import type { CDPSession, Protocol } from 'puppeteer-core';
import type { FileDialog } from './drawn/contract.ts';
import { texts } from './drawn/texts.ts';
import { ignoreGone } from './ignore-gone.ts';

/** Answers the file inputs of a page with a dialog of ours, in place of the browser's own. */
export async function answerFileInputs(
  session: CDPSession,
  chooseFiles: (dialog: FileDialog) => Promise<string[] | null>,
): Promise<void> {
  async function answer({ backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent) {
    const multiple = mode === 'selectMultiple';
    const title = multiple ? texts.chooseFiles : texts.chooseFile;
    const extensions = await readExtensions(session, backendNodeId);
    const files = await chooseFiles({ title, action: texts.open, extensions, multiple });
    if (files) await session.send('DOM.setFileInputFiles', { files, backendNodeId });
  }
  session.on('Page.fileChooserOpened', (chooser) => ignoreGone(answer(chooser)));
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
}

/** What the input accepts. Undefined when that isn't a plain list of extensions. */
async function readExtensions(
  session: CDPSession,
  backendNodeId?: number,
): Promise<string[] | undefined> {
  const { node } = await session.send('DOM.describeNode', { backendNodeId });
  const { attributes = [] } = node;
  const place = attributes.indexOf('accept');
  const accepted = (attributes[place + 1] ?? '').split(',').map((type) => type.trim());
  const isPlain = place >= 0 && accepted.every((type) => /^\.[\w.]+$/.test(type));
  return isPlain ? accepted.map((type) => type.slice(1)) : undefined;
}
