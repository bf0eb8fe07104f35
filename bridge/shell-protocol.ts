/** What the host tells the page script at the start. */
export interface PageStart {
  needsInstallation: boolean;
}

/** The state of one page load, identified by its random `epoch`. */
interface PageReadiness {
  epoch: string;
  /** Whether the page is listening to both close requests and app commands. */
  ready: boolean;
}

/** The page script's reports about app commands. */
export interface AppCommandCalls {
  'page-readiness': [readiness: PageReadiness];
  'app-command-acknowledged': [requestId: string];
}

/** The page script's own calls, in addition to those of the contract. */
export interface ScriptCalls extends AppCommandCalls {
  'page-painted': [];
  /** How the empty window must look at the next start, as text. */
  'first-paint-changed': [firstPaint: string];
  /** The page called `window.open`; the application has only one window. */
  'window-requested': [address: string];
}

/** The host's handlers for these calls. */
export type ScriptOperations<Calls extends Record<keyof Calls, unknown[]> = ScriptCalls> = {
  [Name in keyof Calls]: (...parameters: Calls[Name]) => void;
};
