import { useCallback, useState } from 'react';
import type { ShownBlock } from './log-records.ts';

type Choices = ReadonlyMap<string, boolean>;

const keyOf = ({ id, status }: ShownBlock) => `${status}:${id}`;

/**
 * Which blocks are open. The one at work is, until it is done; a choice of the user holds as long as
 * the block stays as it was.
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
