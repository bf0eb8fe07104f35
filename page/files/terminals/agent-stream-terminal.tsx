/*
 * Opens a read-only emulator in one effect and writes the agent's lines to it in another. The
 * effects share refs to the emulator and to the lines last written. React runs them in the order
 * in which they stand here, so the emulator exists before the first write.
 */
import { useEffect, useRef } from 'react';
import { openEmulator, READONLY_OPTIONS } from './emulator.ts';
import { unwrittenText } from './stream-writing.ts';
import { TerminalArea } from './terminal-area.tsx';

const HIDE_CURSOR_SEQUENCE = '\x1b[?25l';

interface Props {
  lines: string[];
  /**
   * Pass a function that stays the same between renders: a new one closes the emulator and opens
   * another.
   */
  onOpenLink: (url: string) => void;
}

/** Shows output as a terminal would, and adds to it as it comes. */
export function AgentStreamTerminal({ lines, onOpenLink }: Props) {
  const area = useRef<HTMLDivElement>(null);
  const emulator = useRef<ReturnType<typeof openEmulator>>(null);
  const written = useRef<string[]>([]);

  useEffect(() => {
    if (!area.current) return;
    const opened = openEmulator(area.current, { options: READONLY_OPTIONS, onOpenLink });
    opened.terminal.write(HIDE_CURSOR_SEQUENCE);
    emulator.current = opened;
    written.current = [];
    return opened.close;
  }, [onOpenLink]);

  useEffect(() => {
    const terminal = emulator.current?.terminal;
    if (!terminal) return;
    const { text, isContinuation } = unwrittenText(written.current, lines);
    written.current = lines;
    // A reset also brings the cursor back, so the sequence that hides it has to be written again
    // before the text.
    if (!isContinuation) {
      terminal.reset();
      terminal.write(HIDE_CURSOR_SEQUENCE);
    }
    if (text) terminal.write(text);
  }, [lines]);
  return <TerminalArea area={area} />;
}
