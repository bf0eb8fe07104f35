import type { AppCommandId } from './app-commands.ts';
import type {
  PreviewView,
  PreviewViewEvent,
  PreviewViewPlace,
  PreviewViewState,
  PreviewViewStep,
} from './preview-view.ts';
import type {
  AgentPluginSource,
  AvailableUpdate,
  BackendStartResult,
  CancellableResult,
  CdpBrowserEntry,
  CloseRequest,
  CloseResponse,
  CodexSubscriptionResult,
  CodexSubscriptionStatus,
  CsvPreview,
  DeletedTaskFiles,
  DesktopPlatform,
  EmbeddedBrowsers,
  FileBackups,
  FileEntry,
  InstallationEnd,
  InstallationLog,
  InstallationStatus,
  IpcResult,
  PickedFile,
  PreviewMetadata,
  Rectangle,
  SelectFileOptions,
  SystemInfo,
  TerminalOptions,
  TextPreview,
  UpdateNotification,
  WorkspaceSecretBinding,
  WorkspaceSecretScope,
} from './records.ts';

/**
 * All messages between page and host. A camel-case name is a method of `desktopApi`. Every entry is
 * also available through `desktopIpc` by its raw name, which is the method's name in kebab-case
 * ("terminalCreate" is "terminal-create", "onBackendReady" is "backend-ready").
 */
export const contract = {
  // Shell
  getPlatform: request<() => DesktopPlatform>(),
  setNativeMenuLocale: send<(locale: string) => void>(),
  onAppCommand: notice<[commandId: AppCommandId]>(),
  onCloseRequest: notice<[request: CloseRequest]>(),
  respondToCloseRequest: send<(response: CloseResponse) => void>(),
  closeWindow: send<() => void>(),
  openExternal: request<(url: string) => IpcResult>(),
  restartApp: request<() => void>(),
  'get-app-version': request<() => string>(),
  'get-system-info': request<() => SystemInfo>(),
  'get-system-language': request<() => 'zh-cn' | 'en'>(),
  /** The page before this one hung. */
  'page-reloaded': notice<[]>(),
  'share-token': notice<[token: string]>(),
  'auth-code': notice<[signIn: { code: string; state: string | null }]>(),
  'auth-token': notice<[signIn: { token: string }]>(),

  /**
   * Tells whose browser profiles and cookies to use: at every page load and sign-in, by the cloud's
   * id, and with null after a log-out.
   */
  accountChanged: send<(accountId: string | null) => void>(),

  // Backend and installation
  getBackendPort: request<() => number>(),
  /** For a page that wasn't listening yet. Null while the backend runs or is being started. */
  'get-backend-failure': request<() => string | null>(),
  getLocalControlCapability: request<() => string>(),
  restartBackend: request<() => BackendStartResult>(),
  onBackendReady: clearableNotice<[result: BackendStartResult]>(),
  getInstallationStatus: request<() => IpcResult<InstallationStatus>>(),
  checkAndInstallDepsOnUpdate: request<() => IpcResult>(),
  onInstallDependenciesStart: clearableNotice<[]>(),
  onInstallDependenciesLog: clearableNotice<[log: InstallationLog]>(),
  onInstallDependenciesComplete: clearableNotice<[end: InstallationEnd]>(),
  onUpdateNotification: clearableNotice<[notification: UpdateNotification]>(),
  'query-runtime-installed': request<() => IpcResult<{ isInstalled: boolean }>>(),

  // Files and previews
  'declare-preview-roots': request<(paths: string[]) => { success: true; roots: number }>(),
  selectFile:
    request<
      (options?: SelectFileOptions) => CancellableResult<{ files: PickedFile[]; fileCount: number }>
    >(),
  getPathForFile: request<(file: File) => string>(),
  processDroppedFiles:
    request<(files: { name: string; path: string }[]) => IpcResult<{ files: PickedFile[] }>>(),
  savePastedFile: request<(name: string, bytes: Uint8Array) => IpcResult<PickedFile>>(),
  readFile: request<(path: string) => IpcResult<{ data: Uint8Array; size: number }>>(),
  readFileAsDataUrl: request<(path: string) => string>(),
  reviewListBackups: request<(paths: string[]) => FileBackups[]>(),
  getProjectFolderPath:
    request<(email: string, projectId: string, userId?: string | number | null) => string>(),
  revealLocalPath: request<(path: string) => IpcResult>(),
  openInIDE: request<(path: string, editor: 'vscode' | 'cursor' | 'system') => IpcResult>(),
  selectAgentPluginSource: request<() => AgentPluginSource>(),
  'reveal-in-folder': request<(path: string) => IpcResult>(),
  'open-local-file': request<(path: string) => IpcResult>(),
  'get-preview-metadata': request<(path: string) => PreviewMetadata>(),
  'read-csv-preview': request<(path: string) => CsvPreview>(),
  'read-text-preview': request<(path: string, limit?: number) => TextPreview>(),
  'open-preview-file': request<(type: string, path: string, showSource?: boolean) => string>(),
  'get-workspace-file-list': request<(root: string, relativePaths: string[]) => FileEntry[]>(),
  'get-project-file-list':
    request<(email: string, projectId: string, userId?: string | number | null) => FileEntry[]>(),
  'get-zarno-log-file-list':
    request<
      (
        email: string,
        taskId: string,
        projectId?: string | null,
        userId?: string | number | null,
      ) => FileEntry[]
    >(),
  'delete-task-files':
    request<(email: string, taskId: string, projectId?: string | null) => DeletedTaskFiles>(),

  // Terminals
  /** `output` is the latest of a shell that was running already. */
  terminalCreate:
    request<(options: TerminalOptions) => IpcResult<{ existing?: boolean; output?: string }>>(),
  terminalInput: send<(id: string, text: string) => void>(),
  terminalResize: send<(id: string, cols: number, rows: number) => void>(),
  terminalDispose: request<(id: string) => { success: true }>(),
  onTerminalData: notice<[output: { id: string; data: string }]>(),
  onTerminalExit: notice<[end: { id: string; exitCode: number }]>(),

  // Automation views
  setSize: send<(rectangle: Rectangle) => void>(),
  showWebview: request<(viewId: string) => IpcResult>(),
  hideAllWebview: request<() => void>(),
  webviewDestroy: request<(viewId: string) => void>(),
  onWebviewNavigated: notice<[viewId: string, address: string]>(),
  'capture-webview': request<(viewId: string) => string | null>(),
  getBrowserPort: request<() => number>(),
  'describe-embedded-browsers': request<() => EmbeddedBrowsers>(),

  // Preview views: what stands behind `openPreviewView`
  'preview-view-load': request<(viewId: string, url: string) => void>(),
  'preview-view-go': send<(viewId: string, step: PreviewViewStep) => void>(),
  'preview-view-place': send<(viewId: string, place: PreviewViewPlace | null) => void>(),
  'preview-view-close': send<(viewId: string) => void>(),
  'preview-view-changed':
    notice<[viewId: string, event: PreviewViewEvent, state: PreviewViewState]>(),

  // Browser pool
  getCdpBrowsers: request<() => CdpBrowserEntry[]>(),
  addCdpBrowser:
    request<
      (port: number, isExternal: boolean, name?: string) => IpcResult<{ browser: CdpBrowserEntry }>
    >(),
  removeCdpBrowser:
    request<(id: string, closeBrowser?: boolean) => IpcResult<{ browser: CdpBrowserEntry }>>(),
  /** `data` is the browser's answer to `/json/version`. */
  launchCdpBrowser: request<() => IpcResult<{ port: number; data: object }>>(),
  onCdpPoolChanged: notice<[browsers: CdpBrowserEntry[]]>(),

  // Environment and connectors
  getEnvPath: request<(email: string) => string>(),
  envWrite: request<(email: string, entry: { key: string; value: string }) => { success: true }>(),
  envRemove: request<(email: string, key: string) => { success: true }>(),
  readGlobalEnv: request<(key: string) => { value: string | null }>(),
  'oauth-authorized': notice<[authorization: { provider: string; code: string }]>(),
  'oauth-callback-url': notice<[callback: { url: string; provider: string }]>(),

  // Credentials and identity
  codexSubscriptionStatus: request<(email: string) => CodexSubscriptionStatus>(),
  codexSubscriptionLogin: request<(email: string) => CodexSubscriptionResult>(),
  codexSubscriptionDisconnect: request<(email: string) => CodexSubscriptionResult>(),
  'subscription-auth:codex-status-changed': notice<[change?: { error_code: string }]>(),
  workspaceSecretPut:
    request<(secret: WorkspaceSecretScope & { value: string }) => WorkspaceSecretBinding>(),
  workspaceSecretDelete: request<(binding: WorkspaceSecretBinding) => WorkspaceSecretBinding>(),
  getDesktopInstanceId: request<(legacyId?: string) => string>(),

  // Updates
  'request-update-check': request<() => object | null>(),
  'begin-update-download': request<() => void>(),
  'install-update-and-quit': request<() => void>(),
  'update-available': notice<[update: AvailableUpdate]>(),
  'update-progress': notice<[progress: { percent: number }]>(),
  'update-downloaded': notice<[]>(),
  'update-error': notice<[failure: { message: string; error: string }]>(),

  // Logs
  exportLog:
    request<
      (kind?: 'quelix' | 'zarno', email?: string) => CancellableResult<{ savedPath: string }>
    >(),
  exportDiagnostics:
    request<
      (report: { description: string; steps: string }) => CancellableResult<{ savedPath: string }>
    >(),
  uploadLog:
    request<
      (
        email: string,
        taskId: string,
        serverUrl: string,
        token: string,
      ) => IpcResult<{ data: unknown }>
    >(),
} as const;

type Contract = typeof contract;
type ContractName = keyof Contract;

/** From page to host, with an answer. */
interface RequestEntry<Call extends AnyCall> {
  kind: 'request';
  call?: Call;
}
/** From page to host, without an answer. */
interface SendEntry<Call extends AnyCall> {
  kind: 'send';
  call?: Call;
}
/**
 * From host to page. The page's `removeAllListeners` removes the listeners of `clearable` notices.
 */
interface NoticeEntry<Payload extends unknown[]> {
  kind: 'notice';
  clearable: boolean;
  payload?: Payload;
}

// biome-ignore lint/suspicious/noExplicitAny: parameters of any call, refined by each entry
type AnyCall = (...parameters: any[]) => unknown;

function request<Call extends AnyCall>(): RequestEntry<Call> {
  return { kind: 'request' };
}
function send<Call extends AnyCall>(): SendEntry<Call> {
  return { kind: 'send' };
}
function notice<Payload extends unknown[]>(): NoticeEntry<Payload> {
  return { kind: 'notice', clearable: false };
}
function clearableNotice<Payload extends unknown[]>(): NoticeEntry<Payload> {
  return { kind: 'notice', clearable: true };
}

/** Converts a method's name to its raw name. Leaves a raw name as it is. */
export function rawName(name: string): string {
  return name
    .replace(/^on(?=[A-Z])/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .toLowerCase();
}

type IsLower<Letter extends string> = Letter extends Uppercase<Letter> ? false : true;
type Kebab<
  Text extends string,
  AfterLower extends boolean = false,
> = Text extends `${infer Letter}${infer Rest}`
  ? `${AfterLower extends true ? (Letter extends Lowercase<Letter> ? '' : '-') : ''}${Lowercase<Letter>}${Kebab<Rest, IsLower<Letter>>}`
  : '';
type RawName<Name extends string> = Name extends `on${infer Rest}`
  ? Rest extends Capitalize<Rest>
    ? Kebab<Rest>
    : Kebab<Name>
  : Kebab<Name>;

type Call<Name extends ContractName> = Contract[Name] extends
  | RequestEntry<infer C>
  | SendEntry<infer C>
  ? C
  : never;

type CallName = {
  [Name in ContractName]: Contract[Name] extends { kind: 'notice' } ? never : Name;
}[ContractName];
type NoticeName = Exclude<ContractName, CallName>;
type MethodName<Name extends string> = Name extends `${string}-${string}` ? never : Name;

/**
 * The operations that the host's services register, by raw name. A missing one fails in the page
 * like an unknown one.
 */
export type HostOperations = {
  [Name in Exclude<CallName, 'getPathForFile'> as RawName<Name>]?: (
    ...parameters: Parameters<Call<Name>>
  ) => ReturnType<Call<Name>> | Promise<ReturnType<Call<Name>>>;
} & {
  /** A `File` can't be sent: the page script keeps it under a token, where the host can find it. */
  'get-path-for-file'?: (token: number) => Promise<string>;
};

/** The payload of each notice, by raw name. */
export type HostNotices = {
  [Name in NoticeName as RawName<Name>]: Contract[Name] extends NoticeEntry<infer Payload>
    ? Payload
    : never;
};

/** Sends a notice to the page. Does nothing when no page is listening. */
export type Notify = <Name extends keyof HostNotices>(
  name: Name,
  ...payload: HostNotices[Name]
) => void;

/** The named operations, as `desktopApi` on the page's global object. */
export type DesktopApi = {
  [Name in MethodName<CallName>]: (
    ...parameters: Parameters<Call<Name>>
  ) => Contract[Name] extends { kind: 'send' } ? void : Promise<Awaited<ReturnType<Call<Name>>>>;
} & {
  [Name in MethodName<NoticeName>]: (
    listener: (...payload: HostNotices[RawName<Name> & keyof HostNotices]) => void,
  ) => () => void;
} & {
  /** Removes the listeners of one clearable notice that were added through its `on…` method. */
  removeAllListeners(rawNoticeName: string): void;
  /** Shows a web page over an element, with the element's size, position, corners and opacity. */
  openPreviewView(element: HTMLElement, url: string): PreviewView;
};

type RawCalls = { [Name in CallName as RawName<Name>]: Call<Name> };

/**
 * Raw messaging, for operations without a method and for listeners that `removeAllListeners` must
 * not remove.
 */
export interface DesktopIpc {
  invoke<Name extends keyof RawCalls>(
    name: Name,
    ...parameters: Parameters<RawCalls[Name]>
  ): Promise<Awaited<ReturnType<RawCalls[Name]>>>;
  on<Name extends keyof HostNotices>(name: Name, handler: RawHandler<Name>): void;
  off<Name extends keyof HostNotices>(name: Name, handler: RawHandler<Name>): void;
}

type RawHandler<Name extends keyof HostNotices> = (
  event: object,
  ...payload: HostNotices[Name]
) => void;
