/*
 * Renders a title screen and asks the desktop bridge once, on mount, for its system information.
 * The answer fills the version line, the status text and the dot together, while a rejection
 * changes only the text, so the dot turns positive only after a real answer.
 */
import { useEffect, useState } from 'react';
import type { DesktopIpc } from '#bridge/contract.ts';
import type { SystemInfo } from '#bridge/records.ts';

// Absent where the page runs in an ordinary browser.
const { desktopIpc } = globalThis as { desktopIpc?: DesktopIpc };

export function StartScreen() {
  const [system, setSystem] = useState<SystemInfo>();
  // Without the bridge this first text stays, because the optional chain in the effect then skips
  // the call and its handlers alike.
  const [connection, setConnection] = useState(desktopIpc ? 'Connecting…' : 'In a browser');
  useEffect(() => {
    desktopIpc?.invoke('get-system-info').then(
      (answer) => {
        setSystem(answer);
        setConnection(`Connected to this computer (${answer.os})`);
      },
      (error: Error) => setConnection(`Not connected: ${error.message}`),
    );
  }, []);

  return (
    <main className="grid min-h-dvh place-items-center p-8">
      <div className="flex flex-col items-center gap-2 text-center">
        <h1 className="font-semibold text-4xl tracking-tight">Quelix</h1>
        <p className="h-6 text-ink-muted">{system && `Version ${system.version}`}</p>
        <p
          aria-live="polite"
          className="mt-6 flex items-center gap-2 rounded-full border border-line px-4 py-1.5 text-sm"
        >
          <span className={`size-2 rounded-full ${system ? 'bg-positive' : 'bg-ink-muted'}`} />
          {connection}
        </p>
      </div>
    </main>
  );
}
