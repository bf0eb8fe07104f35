/*
 * Connects an emulator on the screen with a shell that the terminal registry knows by its id. What
 * the user types and each new size go to the registry, while buffered and new output come back
 * from it. Unmounting ends only the screen and its subscription. A restart resets the shell and
 * then raises a counter, which makes the effect close the old screen, open another and ask for the
 * shell again. The status bar has a subscription of its own.
 */
import { useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import type { DesktopApi } from '#bridge/contract.ts';
import { awaitTabFocus } from '#page/foundation/tabs/tab-focus.ts';
import {
  ensureTerminalCreated,
  getTerminalStatus,
  readTerminalBuffer,
  resetTerminal,
  resizeTerminal,
  sendTerminalInput,
  subscribeTerminalData,
  subscribeTerminalStatus,
} from '#page/foundation/tabs/terminal-registry.ts';
import { Button } from '#page/kit/components/button.tsx';
import { takeFocus } from '../panel/take-focus.ts';
import { openEmulator, SHELL_OPTIONS } from './emulator.ts';
import { TerminalArea } from './terminal-area.tsx';

interface Props {
  desktopApi: DesktopApi;
  shellId: string;
  /** Where a new shell starts. */
  cwd: string | null;
  onOpenLink: (url: string) => void;
}

/** Shows one of the user's shells, which keeps running when this unmounts. */
export function SessionShellTerminal({ desktopApi, shellId, cwd, onOpenLink }: Props) {
  const area = useRef<HTMLDivElement>(null);
  const [restarts, setRestarts] = useState(0);
  // Keeps the folder of the first render, so a later change of cwd neither moves a running shell
  // nor replaces its screen.
  const folder = useRef(cwd);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a restarted shell gets a new screen.
  useEffect(() => {
    if (!area.current) return;
    return showShell(area.current, { desktopApi, shellId, cwd: folder.current, onOpenLink });
  }, [desktopApi, shellId, onOpenLink, restarts]);
  return (
    <>
      <TerminalArea area={area} />
      <ShellStatus
        shellId={shellId}
        onRestart={async () => {
          awaitTabFocus();
          // If the reset doesn't succeed, the counter stays as it is and so does the old screen.
          if (await resetTerminal(desktopApi, shellId)) setRestarts((count) => count + 1);
        }}
      />
    </>
  );
}

/** Returns a function that takes the screen away. */
function showShell(area: HTMLElement, { desktopApi, shellId, cwd, onOpenLink }: Props): () => void {
  const { terminal, fill, close } = openEmulator(area, {
    options: SHELL_OPTIONS,
    isShell: true,
    onOpenLink,
    onFill: ({ cols, rows }) => resizeTerminal(desktopApi, shellId, cols, rows),
  });
  let isDrawingOldOutput = false;
  terminal.onData((text) => {
    // Programs ask the screen questions. Those in old output have been answered already.
    if (!isDrawingOldOutput) sendTerminalInput(desktopApi, shellId, text);
  });
  let isClosed = false;
  let stopOutput: (() => void) | undefined;
  async function show(): Promise<void> {
    // Has to come before the size is read: otherwise the shell would start with xterm's default
    // columns and rows instead of the fitted ones.
    fill();
    takeFocus(terminal);
    const { cols, rows } = terminal;
    // Brings the old output of a shell from before a reload.
    await ensureTerminalCreated(desktopApi, { id: shellId, cwd: cwd ?? undefined, cols, rows });
    // The screen may have been closed during the wait. Going on would write to a disposed terminal
    // and start a subscription that nothing ends.
    if (isClosed) return;
    // xterm parses what is written later than the call, so the flag is cleared in the callback of
    // the write. Cleared straight after the call, it would let answers to old questions through to
    // the shell.
    isDrawingOldOutput = true;
    terminal.write(readTerminalBuffer(shellId), () => {
      isDrawingOldOutput = false;
    });
    // Follows the reading of the buffer without a wait in between, so no output can arrive unseen
    // between the two. xterm keeps writes in order, which puts new text after the old.
    stopOutput = subscribeTerminalData(shellId, (text) => terminal.write(text));
  }
  // If the effect is undone before this frame, show never runs and no shell is asked for.
  const frame = requestAnimationFrame(() => void show());
  return () => {
    isClosed = true;
    cancelAnimationFrame(frame);
    // Undefined when the screen closes before the shell was ready.
    stopOutput?.();
    close();
  };
}

function ShellStatus({ shellId, onRestart }: { shellId: string; onRestart: () => void }) {
  const { t } = useTranslation();
  // React subscribes again whenever this function changes, so it is kept for as long as the shell
  // is the same.
  const subscribe = useCallback(
    (listener: () => void) => subscribeTerminalStatus(shellId, listener),
    [shellId],
  );
  // React compares the results by identity, so getTerminalStatus has to return the same object
  // until the status changes.
  const { error, exited } = useSyncExternalStore(subscribe, () => getTerminalStatus(shellId));
  if (!error && !exited) return null;
  return (
    <div
      role="status"
      className="flex shrink-0 items-center justify-between gap-3 border-ds-hairline-default-default border-t bg-ds-neutral-subtle-default px-3 py-2 text-ds-text-base"
    >
      <span className="min-w-0 break-words">
        {error ? t('layout.terminal-error', { error }) : t('layout.terminal-exited')}
      </span>
      <Button variant="secondary" size="sm" onClick={onRestart}>
        {t('layout.terminal-restart')}
      </Button>
    </div>
  );
}
