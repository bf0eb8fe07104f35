import type { AppCommand, AppCommandId } from './app-commands.ts';
import type { AppCommandCalls } from './shell-protocol.ts';

interface AppCommandReceiverOptions {
  /** Random, made anew at each page load. */
  epoch: string;
  call<Name extends keyof AppCommandCalls>(name: Name, ...parameters: AppCommandCalls[Name]): void;
  /** Calls the page's app-command listeners. */
  emit(commandId: AppCommandId): void;
}

/** The page's half of the app commands; `host/shell/app-commands.ts` is the other one. */
export function createAppCommandReceiver({ epoch, call, emit }: AppCommandReceiverOptions) {
  const received = new Set<string>();
  let ready = false;
  // Tells the host that the page it knew is gone.
  call('page-readiness', { epoch, ready });

  return {
    listenersChanged(closeListeners: number, appCommandListeners: number): void {
      const isReady = closeListeners > 0 && appCommandListeners > 0;
      if (isReady === ready) return;
      ready = isReady;
      call('page-readiness', { epoch, ready });
    },

    receive(command: AppCommand): void {
      // Without an acknowledgement the host sends it again once the page is ready.
      if (command.epoch !== epoch || !ready) return;
      // Acknowledged first: a command that brings the page down must not do so after each reload.
      call('app-command-acknowledged', command.requestId);
      if (received.has(command.requestId)) return;
      received.add(command.requestId);
      emit(command.commandId);
    },
  };
}
