import { useCallback, useState } from 'react';
import type { ShownBlock } from '../../../run-reader/index.ts';

type Choices = ReadonlyMap<string, boolean>;

const keyOf = ({ id, status }: ShownBlock) => `${status}:${id}`;

/**
 * Tracks which blocks are expanded. By default that is the running one. The user's choice lasts
 * until the block's status changes.
 */
export function useWorkLogOpenState() {
  const [choices, setChoices] = useState<Choices>(new Map());
  const isOpen = (block: ShownBlock) =>
    choices.get(keyOf(block)) ?? (block.kind === 'agent-group' && block.status === 'running');
  const choose = useCallback(
    (block: ShownBlock, open: boolean) =>
      setChoices((last) => new Map([...last, [keyOf(block), open]])),
    [],
  );
  return { isOpen, choose };
}
