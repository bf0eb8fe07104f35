/*
 * Shows a subtask's output in a terminal emulator that is loaded on demand. Output and keystrokes
 * both go through one OutputScreen, which decides what is written to the emulator.
 */
import { useEffect, useRef } from 'react';
import { loadTerminalEmulator } from '#page/files/index.ts';
import { openOutside } from '../open-outside.ts';
import { OutputScreen } from './output-screen.ts';

const OPTIONS = {
  theme: {
    background: '#18181b',
    foreground: '#ffffff',
    cursor: '#00ff00',
    cursorAccent: '#00ff00',
  },
  fontFamily: '"Courier New", Courier, monospace',
  fontSize: 12,
  lineHeight: 1.2,
  cursorBlink: true,
  scrollback: 1000,
  rightClickSelectsWord: true,
  convertEol: true,
  cols: 100,
  rows: 30,
};

/** What the commands of one subtask have written. */
export function AgentOutputTerminal({ content }: { content: string[] }) {
  const area = useRef<HTMLDivElement>(null);
  const screen = useRef<OutputScreen>(null);
  // Holds the newest content for the loading below, which would otherwise show what was there when
  // it began.
  const latest = useRef(content);

  useEffect(() => {
    latest.current = content;
    screen.current?.show(content);
  }, [content]);

  useEffect(() => {
    let close: (() => void) | undefined;
    let isGone = false;
    void loadTerminalEmulator().then(({ openEmulator }) => {
      // The component may have gone while the emulator was loading; opening one now would leave it
      // with nobody to close it.
      if (isGone || !area.current) return;
      const opened = openEmulator(area.current, { options: OPTIONS, onOpenLink: openOutside });
      const { terminal, fill } = opened;
      const shown = new OutputScreen((text) => terminal.write(text));
      terminal.onData((text) => shown.type(text));
      fill();
      // Catches up with everything that came during loading. From the next line on, the effect
      // above passes new content along itself.
      shown.show(latest.current);
      screen.current = shown;
      close = opened.close;
    });
    return () => {
      isGone = true;
      screen.current = null;
      close?.();
    };
  }, []);
  return (
    <div className="size-full bg-[#18181b] p-4">
      <div ref={area} dir="ltr" className="size-full overflow-hidden" />
    </div>
  );
}
