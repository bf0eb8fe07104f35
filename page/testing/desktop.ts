export interface TestedDesktop {
  /** What the page asked of the host's browser views, in order. */
  viewCalls: string[];
  /** The browsers that the user has connected for agents. */
  connected: object[];
  /** An agent's browser has gone to another page. */
  navigate(viewId: string, address: string): void;
}

/**
 * Runs in the page before its own code, which then finds itself in the application's window. The window's
 * `desktop` is for the test.
 */
export function installDesktop(): void {
  const followers = new Set<TestedDesktop['navigate']>();
  const viewCalls: string[] = [];
  const note = (name: string) => async (viewId?: string) => {
    viewCalls.push(viewId ? `${name} ${viewId}` : name);
  };
  const picture = () => {
    const canvas = document.createElement('canvas');
    canvas.getContext('2d')?.fillRect(0, 0, 100, 100);
    return canvas.toDataURL('image/jpeg');
  };
  const desktop: TestedDesktop = {
    viewCalls,
    connected: [],
    navigate(viewId, address) {
      for (const follow of followers) follow(viewId, address);
    },
  };
  const desktopApi = {
    // Requests go to the services of the test.
    getBackendPort: async () => 0,
    getLocalControlCapability: async () => 'secret',
    getProjectFolderPath: async () => '/home/ann/tea',
    onWebviewNavigated(follow: TestedDesktop['navigate']) {
      followers.add(follow);
      return () => followers.delete(follow);
    },
    getCdpBrowsers: async () => desktop.connected,
    onCdpPoolChanged: () => () => {},
    setSize: async () => {},
    showWebview: note('show'),
    hideAllWebview: note('hide'),
    webviewDestroy: note('close'),
  };
  const desktopIpc = {
    invoke: async (name: string) => (name === 'capture-webview' ? picture() : []),
    on() {},
    off() {},
  };
  Object.assign(window, { desktop, desktopApi, desktopIpc });
}
