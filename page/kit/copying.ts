import { useEffect, useState } from 'react';

const CONFIRMED_MS = 2000;

/** Returns whether the text is on the clipboard now: the browser may not allow it. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** For buttons that show for a moment that they have copied something. */
export function useCopying() {
  const [copiedAt, setCopiedAt] = useState(0);
  useEffect(() => {
    if (!copiedAt) return;
    const timer = setTimeout(setCopiedAt, CONFIRMED_MS, 0);
    return () => clearTimeout(timer);
  }, [copiedAt]);

  async function copy(text: string): Promise<boolean> {
    const isCopied = await copyText(text);
    if (isCopied) setCopiedAt(Date.now());
    return isCopied;
  }
  return { isCopied: copiedAt > 0, copy };
}
