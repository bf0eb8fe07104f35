import type { ReactNode } from 'react';
import type { LoadedFile } from '../preview/loaded-file.ts';

export interface OpenInAction {
  id: string;
  label: string;
  icon: ReactNode;
  onSelect: () => void;
}

export interface FileViewerPanelProps {
  selectedFile: LoadedFile | null;
  loading?: boolean;
  /** Shows the text of a document instead of the document. */
  isShowSourceCode?: boolean;
  onToggleSourceCode?: () => void;
  /** From the root folder to the file. */
  breadcrumbSegments?: string[];
  /** Makes every segment but the last a button. */
  onBreadcrumbSegmentClick?: (index: number) => void;
  onRevealFile?: () => void;
  onOpenExternalFile?: () => void;
  onDownloadFile?: () => void;
  openInActions?: readonly OpenInAction[];
  isFileTreeOpen?: boolean;
  onToggleFileTree?: () => void;
  fileTreeControlsId?: string;
  /** At the end of the header. */
  headerActionsExtra?: ReactNode;
  /** Shown while no file is selected. */
  emptyState?: ReactNode;
}
