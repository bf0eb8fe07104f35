import { useState } from 'react';
import type { ShownBlock } from './work-log.ts';

type Choices = ReadonlyMap<string, boolean>;

const keyOf = ({ id, status }: ShownBlock) => `${status}:${id}`;

/**
 * Which blocks are open. The one at work is, until it is done; a choice of the user holds as long as
 * the block stays as it was.
 */
export function useWorkLogOpenState(blocks: ShownBlock[]) {
  const [choices, setChoices] = useState<Choices>(new Map());
  const isOpen = (block: ShownBlock) =>
    choices.get(keyOf(block)) ?? (block.kind === 'agent-group' && block.status === 'running');

  function toggle(blockId: string) {
    const block = blocks.find(({ id }) => id === blockId);
    if (!block) return;
    const known = new Set(blocks.map(keyOf));
    const kept = [...choices].filter(([key]) => known.has(key));
    setChoices(new Map([...kept, [keyOf(block), !isOpen(block)]]));
  }
  return { isOpen, toggle };
}
