import type { AppCommand, AppCommandId } from './app-commands.ts';
import type { AppCommandCalls } from './shell-protocol.ts';

interface AppCommandReceiverOptions {
  /** A new random id for each page load. */
  epoch: string;
  call<Name extends keyof AppCommandCalls>(name: Name, ...parameters: AppCommandCalls[Name]): void;
  /** Calls the page's app-command listeners. */
  emit(commandId: AppCommandId): void;
}

/** The page's half of the app commands; `host/shell/app-commands.ts` is the other one. */
export function createAppCommandReceiver({ epoch, call, emit }: AppCommandReceiverOptions) {
  const received = new Set<string>();
  let ready = false;
  // Tells the host that the previous page is gone.
  call('page-readiness', { epoch, ready });

  return {
    listenersChanged(closeListeners: number, appCommandListeners: number): void {
      const isReady = closeListeners > 0 && appCommandListeners > 0;
      if (isReady === ready) return;
      ready = isReady;
      call('page-readiness', { epoch, ready });
    },

    receive(command: AppCommand): void {
      // Not acknowledged, so the host sends it again once the page is ready.
      if (command.epoch !== epoch || !ready) return;
      // Acknowledged first, so that a command that crashes the page isn't repeated after each
      // reload.
      call('app-command-acknowledged', command.requestId);
      if (received.has(command.requestId)) return;
      received.add(command.requestId);
      emit(command.commandId);
    },
  };
}
