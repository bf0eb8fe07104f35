/** What the host knows when it loads the page. */
export interface PageStart {
  needsInstallation: boolean;
}

/** One page load, named by the random `epoch` that its bridge script made. */
export interface PageReadiness {
  epoch: string;
  /** The page listens to close requests and to app commands. */
  ready: boolean;
}

/** What the page script reports for the application's commands. */
export interface AppCommandCalls {
  'page-readiness': [readiness: PageReadiness];
  'app-command-acknowledged': [requestId: string];
}

/** Calls that the page script makes for itself, beside those of the contract. */
export interface ScriptCalls extends AppCommandCalls {
  'page-painted': [];
  /** The page asks for a window; the application has only one. */
  'window-asked-for': [address: string];
}

/** The host's half of them. */
export type ScriptOperations<Calls extends Record<keyof Calls, unknown[]> = ScriptCalls> = {
  [Name in keyof Calls]: (...parameters: Calls[Name]) => void;
};
