/*
 * Lets the user choose files, in the host's dialog or the browser's picker. The host's dialog
 * yields finished attachments, whereas the browser yields raw files that go through `uploadChosen`
 * one by one.
 */
import type { DesktopApi } from '#bridge/contract.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { type AttachResult, uploadAttachment } from './attach-files.ts';

/** Opens the system's file picker. Returns an empty list if the user cancels or it fails. */
export async function chooseOnDisk(desktopApi: DesktopApi): Promise<ChatAttachment[]> {
  try {
    return await selectFiles(desktopApi);
  } catch (error) {
    console.error('Select File Error:', error);
    return [];
  }
}

/** Asks for files of any kind in the system's own dialog. */
export async function selectFiles({ selectFile }: DesktopApi): Promise<ChatAttachment[]> {
  // A rejection passes through to the caller; only an unsuccessful answer becomes an empty list.
  const answer = await selectFile({
    title: translate('chat.select-file'),
    filters: [{ name: translate('chat.all-files'), extensions: ['*'] }],
  });
  return answer.success ? answer.files : [];
}

/**
 * Names the file in its error, since several may have been chosen together.
 */
export async function uploadChosen(file: File): Promise<AttachResult> {
  try {
    return { success: true, attached: await uploadAttachment(file) };
  } catch (error) {
    console.error('Select File Upload Error:', error);
    return { success: false, error: translate('chat.file-upload-failed', { name: file.name }) };
  }
}

export function pickInBrowser(): Promise<File[]> {
  // The input never enters the document; a click from code opens the picker all the same.
  const input = document.createElement('input');
  input.type = 'file';
  input.multiple = true;
  return new Promise((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])]);
    // Without this, the promise would stay pending after a cancel, and so would whoever awaits it.
    input.oncancel = () => resolve([]);
    input.click();
  });
}
