import { useCallback, useState } from 'react';
import type { WorkLogBlock } from '../../../run-reader/index.ts';

type Choices = ReadonlyMap<string, boolean>;

const keyOf = ({ id, status, openCardId = '' }: WorkLogBlock) => `${status}:${openCardId}:${id}`;

/**
 * Tracks which blocks are expanded. By default these are the running ones. The user's choice lasts
 * until the block's status changes, or it asks the user something.
 */
export function useWorkLogOpenState() {
  const [choices, setChoices] = useState<Choices>(new Map());
  const isOpen = (block: WorkLogBlock) =>
    choices.get(keyOf(block)) ??
    (block.status === 'running' &&
      (block.kind === 'agent-group' || block.openCardId !== undefined));
  const choose = useCallback(
    (block: WorkLogBlock, open: boolean) =>
      setChoices((last) => new Map([...last, [keyOf(block), open]])),
    [],
  );
  return { isOpen, choose };
}
