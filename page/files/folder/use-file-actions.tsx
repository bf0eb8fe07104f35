import { FolderOpen, Globe } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { joinPath } from '#page/foundation/file-names.ts';
import { useHost } from '#page/foundation/host.tsx';
import { CURSOR_ICON, VSCODE_ICON } from '#page/kit/brand-icons/index.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { detectPlatform } from '#page/kit/platform.ts';
import { isRemoteFile } from '../preview/load-preview.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';
import type { OpenInAction } from '../viewers/panel-props.ts';
import { downloadFile, openServedFile } from './download-file.ts';

const FILE_MANAGERS = {
  darwin: { folder: 'folder.open-in-finder', file: 'folder.show-in-finder' },
  win32: { folder: 'folder.open-in-explorer', file: 'folder.show-in-explorer' },
  linux: { folder: 'chat.open-in-file-manager', file: 'folder.show-in-folder' },
} as const;

/** What the user can do with the shown file outside of its viewer. */
export function useFileActions(file: LoadedFile | null, folderPath: string | null) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  if (!file) return {};
  const isRemote = isRemoteFile(file);
  const localPath = localPathOf(file, folderPath);
  const canReach = desktopApi && localPath;

  async function open(program: 'file-manager' | 'cursor' | 'vscode'): Promise<void> {
    if (!desktopApi || !localPath) return;
    try {
      const answer =
        program === 'file-manager'
          ? await desktopApi.revealLocalPath(localPath)
          : await desktopApi.openInIDE(localPath, program);
      if (!answer.success) toast.error(answer.error || t('chat.failed-to-open-folder'));
      else if (program !== 'file-manager') getAuthStore().setPreferredIDE(program);
    } catch (error) {
      console.error('Failed to open selected file target:', error);
      toast.error(t('chat.failed-to-open-folder'));
    }
  }
  const openServed = () => openServedFile(file);
  const download = () => void downloadFile(file);

  let openInActions: OpenInAction[] = [];
  if (canReach) {
    openInActions = [
      {
        id: 'file-manager',
        label: t(FILE_MANAGERS[detectPlatform()][file.isFolder ? 'folder' : 'file']),
        icon: <FolderOpen aria-hidden className="size-4" />,
        onSelect: () => void open('file-manager'),
      },
      {
        id: 'cursor',
        label: t('chat.open-in-cursor'),
        icon: <img src={CURSOR_ICON} alt="" className="size-4" />,
        onSelect: () => void open('cursor'),
      },
      {
        id: 'vscode',
        label: t('chat.open-in-vscode'),
        icon: <img src={VSCODE_ICON} alt="" className="size-4" />,
        onSelect: () => void open('vscode'),
      },
    ];
  } else if (isRemote && !file.isFolder && !desktopApi) {
    openInActions = [
      {
        id: 'browser',
        label: t('folder.open-in-browser'),
        icon: <Globe aria-hidden className="size-4" />,
        onSelect: openServed,
      },
    ];
  }
  const reveal = canReach ? () => void open('file-manager') : undefined;
  const servedFile = isRemote && !file.isFolder;
  return {
    openInActions,
    onRevealFile: reveal ?? (servedFile ? download : undefined),
    onOpenExternalFile: reveal ?? (servedFile ? openServed : undefined),
    onDownloadFile: servedFile ? download : undefined,
  };
}

function localPathOf(file: LoadedFile, folderPath: string | null): string | null {
  if (file.isFolder) return folderPath && joinPath(folderPath, file.relativePath ?? '');
  return isRemoteFile(file) ? null : file.path;
}
