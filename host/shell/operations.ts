/*
 * Supplies the operations that the shell itself can do for the page, and a registry that runs
 * operations by name. `shellOperations` ties names to the shell's functions and to facts about the
 * system; `createRegistry` merges such groups into one lookup and passes the parameters on.
 * Failures to open an outside address come back as a result, while an unknown name rejects the
 * call.
 */
import { release, type as systemType } from 'node:os';
import type { HostOperations } from '#bridge/contract.ts';
import type { CloseResponse, DesktopPlatform } from '#bridge/records.ts';
import type { ScriptOperations } from '#bridge/shell-protocol.ts';
import { openAddress, systemLocale } from '#host/platform/index.ts';

/**
 * Several of these methods are handed on as bare functions, so an implementation can't rely on
 * `this`.
 */
export interface ShellActions {
  version: string;
  setMenuLocale(locale: string): void;
  answerCloseRequest(response: CloseResponse): void;
  requestClose(): void;
  restart(): void;
  outsideAddressOpened(address: string): void;
  pathOfPageFile(token: number): Promise<string>;
}

/** The shell's own operations for the page. The services add theirs. */
export function shellOperations(shell: ShellActions): HostOperations {
  return {
    'get-platform': () => process.platform as DesktopPlatform,
    'set-native-menu-locale': shell.setMenuLocale,
    'respond-to-close-request': shell.answerCloseRequest,
    'close-window': shell.requestClose,
    'restart-app': shell.restart,
    'get-app-version': () => shell.version,
    'get-system-info': () => ({
      version: shell.version,
      os: `${systemType()} ${release()}`,
      arch: process.arch,
    }),
    'get-system-language': () => (systemLocale() === 'zh-CN' ? 'zh-cn' : 'en'),
    'get-path-for-file': shell.pathOfPageFile,
    async 'open-external'(url) {
      // `canParse` comes first because `new URL` throws on malformed text. The protocol includes
      // its colon, so "https:" passes and "mailto:" is turned down.
      if (!URL.canParse(url) || !/^https?:$/.test(new URL(url).protocol)) {
        return { success: false, error: 'Invalid external URL' };
      }
      // Reported before the attempt, so the shell hears of the address even if opening it fails.
      shell.outsideAddressOpened(url);
      try {
        await openAddress(url);
        return { success: true };
      } catch (error) {
        return { success: false, error: (error as Error).message };
      }
    },
  };
}

type AnyOperation = (...parameters: unknown[]) => unknown;

/** Returns a function that runs an operation by name. */
export function createRegistry(...groups: (HostOperations | Partial<ScriptOperations>)[]) {
  const operations = new Map<string, AnyOperation>();
  for (const group of groups) {
    for (const [name, operation] of Object.entries(group)) {
      // If two groups share a name, the later group's operation replaces the earlier one.
      operations.set(name, operation as AnyOperation);
    }
  }
  // Being async, it turns both an unknown name and an operation that throws into a rejected
  // promise, so callers have a single way to handle failure.
  return async (name: string, parameters: unknown[]): Promise<unknown> => {
    const operation = operations.get(name);
    if (!operation) throw new Error(`Unknown host operation: ${name}`);
    return operation(...parameters);
  };
}

/** Returns the error message for calls from anywhere but the page's own top frame. */
export function refusal(name: string): string {
  if (name === 'get-local-control-capability') {
    return 'Local control capability is restricted to the main renderer';
  }
  if (name === 'get-desktop-instance-id') {
    return 'Desktop identity is restricted to the main renderer';
  }
  return 'This operation is restricted to the main renderer';
}
