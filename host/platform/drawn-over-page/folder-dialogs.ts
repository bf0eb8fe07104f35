import { fill, texts } from '#host/texts/index.ts';
import type { DrawnLayerHost, FileDialog, FolderDialog, SaveDialog } from './contract.ts';
import { Dialog } from './dialog.ts';
import { element } from './element.ts';
import { FolderView } from './folder-view.ts';
import { ask } from './question.ts';
import type { Stage } from './stage.ts';

export function chooseFolder(
  stage: Stage,
  host: DrawnLayerHost,
  { title, action, startIn }: FolderDialog,
): Promise<string | null> {
  const dialog = new Dialog<string | null>(stage, 'folders', title, null);
  const chosen = element('output', {});

  async function choose() {
    if (!(await view.applyTyping())) return;
    const path = view.selected[0]?.path ?? view.listing?.path;
    if (path) dialog.close(path);
  }
  const view: FolderView = new FolderView(dialog, host, {
    onChoose: choose,
    onSelect: ([entry]) => {
      chosen.textContent = entry?.path ?? view.listing?.path ?? '';
    },
  });

  dialog.form.append(
    element('div', { class: 'name' }, element('span', {}, texts.folder), chosen),
    actions(dialog, host.platform, view.newFolder, action, choose),
  );
  const answer = dialog.open();
  view.focus();
  void view.start(startIn);
  return answer;
}

export function chooseFiles(
  stage: Stage,
  host: DrawnLayerHost,
  { title, action, startIn, extensions, multiple }: FileDialog,
): Promise<string[] | null> {
  const dialog = new Dialog<string[] | null>(stage, 'folders', title, null);
  const names = element('output', {});
  const endings = extensions?.map((extension) => `.${extension.toLowerCase()}`);

  async function choose() {
    if (!(await view.applyTyping())) return;
    const [first] = view.selected;
    if (first?.isFolder) await view.open(first.path);
    else if (first) dialog.close(view.selected.map(({ path }) => path));
    else view.focus();
  }
  const view: FolderView = new FolderView(dialog, host, {
    showsFile: (name) => endings?.some((ending) => name.toLowerCase().endsWith(ending)) ?? true,
    multiple,
    onChoose: choose,
    onSelect: (entries) => {
      const files = entries.filter(({ isFolder }) => !isFolder);
      names.textContent = files.map(({ name }) => name).join(', ');
    },
  });

  const label = multiple ? texts.files : texts.file;
  dialog.form.append(
    element('div', { class: 'name' }, element('span', {}, label), names),
    actions(dialog, host.platform, null, action, choose),
  );
  const answer = dialog.open();
  view.focus();
  void view.start(startIn);
  return answer;
}

export function chooseSavePath(
  stage: Stage,
  host: DrawnLayerHost,
  { title, action, startIn, fileName }: SaveDialog,
  id: string,
): Promise<string | null> {
  const dialog = new Dialog<string | null>(stage, 'folders', title, null);
  dialog.box.id = id;
  const name = element('input', { id: 'name', spellcheck: 'false' });
  name.value = fileName;

  async function choose() {
    if (!(await view.applyTyping()) || !view.listing) return;
    try {
      const target = await host.findSaveTarget(view.listing.path, name.value.trim());
      if (target.taken === 'folder') {
        name.value = fileName;
        await view.open(target.path);
      } else if (target.taken === null || (await confirmReplacing(name.value.trim()))) {
        dialog.close(target.path);
      }
    } catch (error) {
      view.showError(error);
    }
  }
  async function confirmReplacing(file: string) {
    const answer = await ask(stage, host.platform, {
      title: texts.replaceTitle,
      message: fill(texts.replaceMessage, file),
      detail: texts.replaceDetail,
      buttons: [texts.replace, texts.cancel],
      defaultButton: 1,
    });
    return answer === 0;
  }
  const view: FolderView = new FolderView(dialog, host, {
    showsFile: () => true,
    onChoose: choose,
    onSelect: ([entry]) => {
      if (entry && !entry.isFolder) name.value = entry.name;
    },
  });
  name.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void choose();
  });

  dialog.form.append(
    element('div', { class: 'name' }, element('label', { for: 'name' }, texts.name), name),
    actions(dialog, host.platform, view.newFolder, action, choose),
  );
  const answer = dialog.open();
  name.focus();
  // People usually keep the extension.
  const ending = fileName.lastIndexOf('.');
  name.setSelectionRange(0, ending > 0 ? ending : fileName.length);
  void view.start(startIn);
  return answer;
}

function actions<Answer>(
  dialog: Dialog<Answer | null>,
  platform: NodeJS.Platform,
  newFolder: HTMLButtonElement | null,
  action: string,
  choose: () => Promise<void>,
): HTMLElement {
  const buttons = [
    dialog.button(texts.cancel, () => dialog.close(null)),
    dialog.button(action, () => void choose(), { class: 'default' }),
  ];
  if (platform === 'win32') buttons.reverse();
  return element('div', { class: 'actions' }, ...(newFolder ? [newFolder] : []), ...buttons);
}
