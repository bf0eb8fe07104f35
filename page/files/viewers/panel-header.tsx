/*
 * Draws the row above an opened file, with its path as the title and the actions beside it.
 * `PanelHeader` passes its whole props object to most of the parts, which pick out what they need.
 * A part whose file, list or callback is missing isn't drawn. No state is held here: clicks go to
 * the callbacks, and the pressed view and the open tree are read from the props.
 */
import { ChevronDown, ChevronRight, PanelRightClose, PanelRightOpen } from 'lucide-react';
import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { getFileType } from '../file-kinds.ts';
import type { FileViewerPanelProps, OpenInAction } from './panel-props.ts';

/**
 * Compared as they are with what `getFileType` returns, so both spellings of each type are listed.
 */
const TYPES_WITH_SOURCE = ['md', 'markdown', 'html', 'htm'];

export function PanelHeader(panel: FileViewerPanelProps) {
  const { openInActions = [], onToggleFileTree, headerActionsExtra } = panel;
  return (
    <RowHeader
      title={<Breadcrumb {...panel} />}
      titleAsChild
      // Where the actions leave no room for the file's name, they have a line of their own.
      height="adaptive"
      className="flex-wrap py-1.5"
      actions={
        <>
          <ViewSwitch {...panel} />
          {openInActions.length > 0 && <OpenInMenu actions={openInActions} />}
          {onToggleFileTree && <FileTreeToggle {...panel} />}
          {headerActionsExtra}
        </>
      }
    />
  );
}

/**
 * Either the folders are buttons or the whole path is one, depending on the callbacks. With
 * neither callback it is plain text.
 */
function Breadcrumb({
  selectedFile,
  breadcrumbSegments = [],
  onBreadcrumbSegmentClick,
  onRevealFile,
}: FileViewerPanelProps) {
  const { t } = useTranslation();
  if (!selectedFile) return null;
  // This is -1 for an empty path, which does no harm, as there are then no segments to compare it
  // with.
  const last = breadcrumbSegments.length - 1;
  const segments = breadcrumbSegments.map((segment, index) => {
    const isLast = index === last;
    // Folders give way long before the file's name does. If a folder and a name of equal width
    // must lose 50 pixels together, the shrink factors 9999 and 1 take nearly all of it from the
    // folder. The name also keeps a minimum width, while folders may shrink to nothing.
    const className = isLast
      ? 'min-w-12 shrink truncate font-semibold text-ds-ink-default-default'
      : 'min-w-0 shrink-[9999] truncate';
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: two folders on a path may share their name.
      <Fragment key={index}>
        {index > 0 && <ChevronRight aria-hidden className="size-3 shrink-0 rtl:rotate-180" />}
        {onBreadcrumbSegmentClick && !isLast ? (
          <button
            type="button"
            onClick={() => onBreadcrumbSegmentClick(index)}
            className={`${className} cursor-pointer hover:text-ds-ink-default-default`}
          >
            {segment}
          </button>
        ) : (
          <span className={className}>{segment}</span>
        )}
      </Fragment>
    );
  });
  // Shared by the button and the span below. A button would centre its text without `text-start`.
  const rowClass = 'flex min-w-0 max-w-full items-center gap-1 text-start';
  return (
    <nav
      aria-label={t('folder.file-path-breadcrumb')}
      title={breadcrumbSegments.join(' / ')}
      className="min-w-0 flex-1 basis-56 ps-ds-8 text-ds-ink-muted-default text-ds-text-base"
    >
      {onRevealFile && !onBreadcrumbSegmentClick ? (
        <button type="button" onClick={onRevealFile} className={`${rowClass} cursor-pointer`}>
          {segments}
        </button>
      ) : (
        <span className={rowClass}>{segments}</span>
      )}
    </nav>
  );
}

/**
 * Offers the two views of a text document. A file whose preview is cut short or blocked has no
 * switch, whereas one without a preview yet passes the check on `kind`.
 */
function ViewSwitch({ selectedFile, isShowSourceCode, onToggleSourceCode }: FileViewerPanelProps) {
  const { t } = useTranslation();
  const kind = selectedFile?.preview?.kind;
  const hasBoth =
    selectedFile &&
    !selectedFile.isFolder &&
    TYPES_WITH_SOURCE.includes(getFileType(selectedFile)) &&
    kind !== 'truncated-text' &&
    kind !== 'blocked';
  if (!hasBoth) return null;
  // Exactly one view counts as shown; an undefined `isShowSourceCode` means the preview.
  const views = [
    { label: t('folder.preview-view'), isShown: !isShowSourceCode },
    { label: t('folder.source-view'), isShown: !!isShowSourceCode },
  ];
  // The callback flips the view and isn't told which one was clicked. A click on the view already
  // shown is therefore ignored, or it would switch to the other.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
    <div
      role="group"
      aria-label={t('folder.view-mode')}
      className="flex items-center rounded-compact-control bg-ds-neutral-muted-default p-0.5"
    >
      {views.map(({ label, isShown }) => (
        <button
          key={label}
          type="button"
          aria-pressed={isShown}
          onClick={() => !isShown && onToggleSourceCode?.()}
          className="h-6 cursor-pointer rounded-[6px] px-2 text-ds-ink-muted-default text-ds-text-meta aria-pressed:bg-ds-neutral-default-default aria-pressed:text-ds-ink-default-default"
        >
          {label}
        </button>
      ))}
    </div>
  );
}

function OpenInMenu({ actions }: { actions: readonly OpenInAction[] }) {
  const { t } = useTranslation();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button size="xs">
          {t('folder.open-in')}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {actions.map(({ id, label, icon, onSelect }) => (
          <DropdownMenuItem key={id} onSelect={onSelect}>
            {icon}
            {label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function FileTreeToggle({
  isFileTreeOpen = false,
  onToggleFileTree,
  fileTreeControlsId,
}: FileViewerPanelProps) {
  const { t } = useTranslation();
  // The icon and the label name what a click will do, while `aria-expanded` tells the present
  // state.
  const Icon = isFileTreeOpen ? PanelRightClose : PanelRightOpen;
  return (
    <TooltipButton
      label={t(isFileTreeOpen ? 'chat.hide-file-sidebar' : 'chat.show-file-sidebar')}
      tooltip={{ variant: 'instant' }}
      aria-expanded={isFileTreeOpen}
      aria-controls={fileTreeControlsId}
      onClick={onToggleFileTree}
    >
      <Icon aria-hidden className="rtl:-scale-x-100" />
    </TooltipButton>
  );
}
