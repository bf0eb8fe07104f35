// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { showComponents } from '#page/testing/components.ts';
import { buildFileTree, treeRows } from './file-tree.ts';
import { FileTree, treeKey } from './file-tree-view.tsx';

// Scrolling to the selection should follow a change of the selected key, not a change of its
// position in the list.
test('the list goes to the file that is selected, but not back there when others are written', async () => {
  const { render } = showComponents();
  const show = (names: string[], selected: string) => {
    const files = names.map((name) => ({ ...previewFileAt(`/${name}`), relativePath: name }));
    return render(
      <FileTree
        rows={treeRows(buildFileTree(files), () => true)}
        selectedKey={treeKey({ path: `/${selected}` })}
        onToggleFolder={() => {}}
        onSelect={() => {}}
      />,
    );
  };
  // jsdom measures a `clientHeight` of 0, so the row at index 2, which ends at 84 pixels, lies
  // below the view.
  await show(['b', 'c', 'd'], 'd');
  const tree = document.querySelector('[role=tree]') as HTMLElement;
  expect(tree.scrollTop).toBeGreaterThan(0);
  // Stands for a user who scrolls away from the selected file.
  tree.scrollTop = 0;
  // The new first file moves `d` from index 2 to 3, which runs the effect again with the same key.
  await show(['a', 'b', 'c', 'd'], 'd');
  expect(tree.scrollTop).toBe(0);
});
