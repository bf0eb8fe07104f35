import { useCallback, useState } from 'react';

const REVIEW_TREE_AUTO_HIDE_WIDTH = 760;
/** In a narrower tab the tree would leave no room for a file, so it overlaps the file. */
const TREE_BESIDE_MIN_WIDTH = 560;
const SPLIT_DIFF_MIN_WIDTH = 960;

/** What the review shows of itself, by its width and the user's choice. */
export function useReviewLayout(fileCount: number) {
  const [width, setWidth] = useState(0);
  const [treeMode, setTreeMode] = useState<'auto' | 'visible' | 'hidden'>('auto');
  const [isSplitChosen, setSplitChosen] = useState(false);
  const [wordWrap, setWordWrap] = useState(false);
  const element = useCallback((root: HTMLElement | null) => {
    if (!root) return;
    const observer = new ResizeObserver(() => setWidth(root.clientWidth));
    observer.observe(root);
    return () => observer.disconnect();
  }, []);

  const isNarrow = fileCount === 1 || (width > 0 && width < REVIEW_TREE_AUTO_HIDE_WIDTH);
  const hasTree = treeMode === 'visible' || (treeMode === 'auto' && !isNarrow);
  const canSplit = width >= SPLIT_DIFF_MIN_WIDTH;
  const isSplit = isSplitChosen && canSplit;
  return {
    element,
    hasTree,
    isTreeOver: width > 0 && width < TREE_BESIDE_MIN_WIDTH,
    toggleTree: () => setTreeMode(hasTree ? 'hidden' : 'visible'),
    canSplit,
    isSplit,
    toggleSplit: () => setSplitChosen(!isSplit),
    wordWrap,
    toggleWordWrap: () => setWordWrap(!wordWrap),
  };
}
