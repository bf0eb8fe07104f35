import { posix, win32 } from 'node:path';
import { profilesPlace } from '#browsers/snap.mjs';
import { safeId, userFolderName } from '#disk/folder-names.ts';
import { findUserData, type Machine } from './user-data.mjs';

export type Folders = ReturnType<typeof findFolders>;

interface MachineWithBrowser extends Machine {
  /** The full path of the browser that shows the window. */
  browser?: string;
}

/** Every place on disk that the application uses. */
export function findFolders(machine: MachineWithBrowser) {
  const { join } = machine.platform === 'win32' ? win32 : posix;
  const userData = findUserData(machine);
  const settings = join(machine.home, '.quelix');
  const output = join(machine.home, 'quelix');
  const profiles = profilesPlace(machine.browser, join(userData, 'profiles'), machine.home);

  function projectFolder(email: string, projectId: string): string {
    return join(output, userFolderName(email), `project_${safeId(projectId)}`);
  }

  return {
    userData,
    windowState: join(userData, 'window-state.json'),
    firstPaint: join(userData, 'first-paint.json'),
    backendPort: join(userData, 'backend-port'),
    installedVersion: join(userData, 'installed-version'),
    /** A package that was downloaded, until it is installed. */
    updates: join(userData, 'updates'),
    versions: join(userData, 'versions'),
    grantedPaths: join(userData, 'granted-paths.json'),
    desktopInstanceId: join(userData, 'desktop-instance-id'),
    log: join(userData, 'logs', 'quelix.log'),
    cloud: join(userData, 'cloud'),
    cloudPort: join(userData, 'cloud-port'),
    cloudPortCopy: join(userData, 'cloud-port.copy'),
    windowProfile: join(profiles, 'window'),
    /** Also holds each account's browser profiles. */
    profiles,

    settings,
    globalEnv: join(settings, '.env'),
    browserPool: join(settings, 'cdp-browsers.json'),
    skills: join(settings, 'skills'),
    secure: join(settings, 'secure'),
    /** There is one for each account, beside this one. */
    browserCookies: join(settings, 'secure', 'browser-cookies.json'),
    programs: join(settings, 'bin'),
    runtimes: join(settings, 'runtimes'),
    userEnv: (email: string) => join(settings, `.env.${userFolderName(email)}`),
    taskLog: (email: string, taskId: string) =>
      join(settings, userFolderName(email), `task_${safeId(taskId)}`),

    // Both have a folder for each account. The agent backend that comes with the application deletes
    // what isn't needed any more.
    attachments: join(settings, 'backend', 'uploads'),
    journals: join(settings, 'backend', 'runs'),

    output,
    projectFolder,
    taskFolder: (email: string, taskId: string, projectId?: string | null) =>
      join(
        // An empty id must fail instead of meaning the folder above.
        projectId == null ? join(output, userFolderName(email)) : projectFolder(email, projectId),
        `task_${safeId(taskId)}`,
      ),
  };
}
