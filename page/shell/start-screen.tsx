import { useEffect, useState } from 'react';
import type { DesktopIpc } from '#bridge/contract.ts';
import type { SystemInfo } from '#bridge/records.ts';

const { desktopIpc } = globalThis as { desktopIpc?: DesktopIpc };

type Connection = { state: 'waiting' | 'absent' } | ({ state: 'connected' } & SystemInfo);

export function StartScreen() {
  const [host, setHost] = useState<Connection>({ state: desktopIpc ? 'waiting' : 'absent' });
  useEffect(() => {
    desktopIpc
      ?.invoke('get-system-info')
      .then((system) => setHost({ state: 'connected', ...system }))
      .catch(() => setHost({ state: 'absent' }));
  }, []);

  return (
    <main className="grid min-h-dvh place-items-center p-8">
      <div className="flex flex-col items-center gap-2 text-center">
        <h1 className="font-semibold text-4xl tracking-tight">Quelix</h1>
        <p className="h-6 text-ink-muted" aria-live="polite">
          {host.state === 'connected' && `Version ${host.version}`}
        </p>
        <p className="mt-6 flex items-center gap-2 rounded-full border border-line px-4 py-1.5 text-sm">
          <span
            className={`size-2 rounded-full ${host.state === 'connected' ? 'bg-positive' : 'bg-ink-muted'}`}
          />
          {host.state === 'connected' ? `Connected to this computer (${host.os})` : 'In a browser'}
        </p>
      </div>
    </main>
  );
}
