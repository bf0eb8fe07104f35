/*
 * Lists the files a run has written, with line counts, a warning if the scan was incomplete, and a
 * button to review the changes. The card itself decides only what to show: opening, reviewing and
 * counting lines are left to the functions it is given. Whether a file can be opened is asked for
 * each row, and a row gets its click handler only if it can. The one piece of state is whether the
 * list is expanded beyond its first files.
 */
import { ChevronDown, FileText, TriangleAlert } from 'lucide-react';
import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type LineCounts, LineTotals } from '#page/files/index.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import { fileDisplayPath, runFileKey } from '../../../run-reader/index.ts';
import { OptionalButton } from '../cards/optional-button.tsx';

/**
 * How many files are listed before the user expands the rest.
 */
const FIRST_FILES = 3;

interface Props {
  files?: TaskFileEntry[];
  /** Deleted files are only counted. The review names them. */
  deletedCount?: number;
  onOpen(file: TaskFileEntry): void;
  /**
   * Without it no review is offered, whatever the files are.
   */
  onViewChanges?: () => void;
  /**
   * If left out, every file counts as openable.
   */
  canOpenFile?: (file: TaskFileEntry) => boolean;
  /** Says why a file can't be opened. */
  missingLabel?: string;
  /**
   * May return undefined for a file, whose row then shows a label instead of line counts.
   */
  lineChangesForFile?: (file: TaskFileEntry) => LineCounts | undefined;
  totals?: LineCounts;
  /**
   * Anything other than "complete" produces a warning.
   */
  scanStatus?: string;
  /**
   * The list of files was cut short. This has its own warning, which takes precedence over the
   * status.
   */
  truncated?: boolean;
}

/** The files written by a run, shown below its answer. */
export function RunFilesCard({
  files = [],
  deletedCount = 0,
  onOpen,
  onViewChanges,
  canOpenFile = () => true,
  missingLabel,
  lineChangesForFile,
  totals,
  scanStatus = 'complete',
  truncated = false,
}: Props) {
  const { t } = useTranslation();
  // Ties the expand button to its list for screen readers. A fixed id would clash when several
  // cards are on the page.
  const listId = useId();
  const [isExpanded, setIsExpanded] = useState(false);
  const warning = warningOf(scanStatus, truncated, t);
  // A warning is enough to show the card, since a failed scan may have found no files and the user
  // should still learn of it.
  if (files.length + deletedCount === 0 && !warning) return null;
  // Five files leave two hidden. With fewer than three the count is negative, and the expand
  // button is left out as it is for zero. The count ignores `isExpanded`, so the button is still
  // there to collapse the list again. Deleted files aren't part of it, because they have no rows.
  const hiddenCount = files.length - FIRST_FILES;
  // The review knows nothing of files elsewhere on the computer.
  const isInSpace = (file: TaskFileEntry) => Boolean(file.artifactChange || file.relativePath);

  // The heading counts written and deleted files together, so three written and two deleted make
  // five. One deleted file, or one file within the space, is enough to offer the review. If there
  // are only deletions, the list is left out and the header stands alone.
  return (
    <section className="overflow-hidden rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default">
      <header className="flex items-center gap-3 px-3 py-2.5">
        <span className="flex size-9 shrink-0 items-center justify-center rounded-field bg-ds-neutral-default-default text-ds-ink-muted-default">
          <IconGlyph icon={FileText} recipe="detailed" className="size-5" />
        </span>
        <div className="min-w-0 flex-1">
          <h4 className="font-medium text-ds-ink-default-default text-ds-text-base">
            {t('chat.files-edited', { count: files.length + deletedCount })}
          </h4>
          {totals && <LineTotals {...totals} />}
        </div>
        {(deletedCount > 0 || files.some(isInSpace)) && onViewChanges && (
          <Button type="button" variant="outline" size="sm" onClick={onViewChanges}>
            {t('layout.review')}
          </Button>
        )}
      </header>
      {warning && (
        <p className="flex gap-2 bg-ds-bg-warning-subtle-default px-3 py-2 text-ds-text-meta text-ds-warning-text">
          <IconGlyph icon={TriangleAlert} className="mt-px" />
          {warning}
        </p>
      )}
      {files.length > 0 && (
        <ul id={listId} className="border-ds-hairline-subtle-default border-t p-1">
          {files.slice(0, isExpanded ? undefined : FIRST_FILES).map((file) => (
            <li key={runFileKey(file)}>
              <FileRow
                file={file}
                counts={lineChangesForFile?.(file)}
                onOpen={canOpenFile(file) ? onOpen : undefined}
                missingLabel={missingLabel}
              />
            </li>
          ))}
        </ul>
      )}
      {hiddenCount > 0 && (
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-controls={listId}
          onClick={() => setIsExpanded(!isExpanded)}
          className={joinClassNames(
            'flex w-full cursor-pointer items-center gap-1.5 border-ds-hairline-subtle-default border-t px-3 py-2 text-ds-ink-muted-default text-ds-text-meta hover:text-ds-ink-default-default',
            FOCUS_RING_CLASS,
            '-outline-offset-2',
          )}
        >
          {isExpanded
            ? t('chat.show-fewer-files')
            : t('chat.show-more-files', { count: hiddenCount })}
          <IconGlyph
            icon={ChevronDown}
            recipe="main-compact"
            className={joinClassNames(
              'transition-transform motion-reduce:transition-none',
              isExpanded && 'rotate-180',
            )}
          />
        </button>
      )}
    </section>
  );
}

/**
 * Picks the one warning to show. A truncated list comes first, even if the scan has a status of
 * its own to report.
 */
function warningOf(scanStatus: string, isTruncated: boolean, t: Translate): string | undefined {
  if (isTruncated) return t('chat.run-files-truncated');
  switch (scanStatus) {
    case 'complete':
      return undefined;
    case 'workspace_unavailable':
      return t('chat.run-files-unavailable');
    case 'workspace_mismatch':
      return t('chat.run-files-mismatch');
    // A status without its own text is still reported, with its raw value put into a general
    // message, so a new one doesn't go unnoticed.
    default:
      return t('chat.run-files-status', { status: scanStatus });
  }
}

/**
 * Translation keys for the two kinds of change. `as const` keeps them as literal types rather than
 * plain strings.
 */
const KINDS = { generated: 'chat.file-generated', changed: 'chat.file-changed' } as const;

interface FileRowProps {
  file: TaskFileEntry;
  counts?: LineCounts;
  /**
   * Missing if the file can't be opened. The row is then marked as disabled and has no click
   * handler.
   */
  onOpen?: (file: TaskFileEntry) => void;
  missingLabel?: string;
}

function FileRow({ file, counts, onOpen, missingLabel }: FileRowProps) {
  const { t } = useTranslation();
  const path = fileDisplayPath(file);
  // Index at which the name starts. In "src/app/main.ts" the last slash is at 7, so the folder is
  // "src/app/" and the name is "main.ts". Without a slash, -1 + 1 gives 0, and the whole path is
  // the name.
  const nameAt = path.lastIndexOf('/') + 1;
  // What the run did to the file says more than its type, so the type is used only when no change
  // is recorded, and a general word when the type is empty too.
  const kind = file.artifactChange
    ? t(KINDS[file.artifactChange])
    : file.type || t('chat.timeline-file');
  // Line counts take the place of the label at the end of the row. Without them, a file that can't
  // be opened shows the reason if one was given, and otherwise its kind. The full path stays
  // available as the title, because the visible one may be cut off.
  return (
    <OptionalButton
      title={path}
      aria-disabled={!onOpen || undefined}
      onClick={onOpen && (() => onOpen(file))}
      className="flex w-full items-center gap-3 rounded-menu-row px-2 py-1.5 text-start text-ds-ink-subtle-default text-ds-text-base"
      buttonClassName="group/file -outline-offset-2 text-ds-ink-default-default hover:bg-ds-neutral-default-default"
    >
      {/* Truncates the folder rather than the name. */}
      <span dir="ltr" className="flex min-w-0 flex-1 group-hover/file:underline rtl:justify-end">
        <span className="truncate text-ds-ink-subtle-default">{path.slice(0, nameAt)}</span>
        <span className="max-w-full shrink-0 truncate">{path.slice(nameAt)}</span>
      </span>
      {counts ? (
        <LineTotals {...counts} />
      ) : (
        <span className="shrink-0 text-ds-ink-subtle-default text-ds-text-meta">
          {(!onOpen && missingLabel) || kind}
        </span>
      )}
    </OptionalButton>
  );
}
