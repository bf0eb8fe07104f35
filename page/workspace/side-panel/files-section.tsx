/*
 * Lists the files of a session, lets the user open those that were found, and marks the others
 * once the search for them is over. The items' relative paths go to a lookup, and what it finds is
 * matched back to the items by id. For a shared task the lookup gets no project, and the mark says
 * that the file wasn't shared.
 */
import { File } from 'lucide-react';
import { memo, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useActiveChat } from '#page/run-engine/projects/index.ts';
import { useActiveTask } from '../chat/use-active-task.ts';
import { countCurrent, findOpenableFiles, type SessionFileItem } from '../run-reader/index.ts';
import { AttachButton } from './attach-button.tsx';
import { PanelList, PanelRow, PanelSection } from './panel-section.tsx';
import { useSessionFiles } from './use-session-files.ts';

interface FilesProps {
  projectId: string;
  currentRunId: string | undefined;
  items: SessionFileItem[];
  /** The session's history has been loaded. */
  isComplete: boolean;
}

/** Only files that still exist can be opened. */
export const FilesSection = memo(function FilesSection(props: FilesProps) {
  const { projectId, currentRunId, items, isComplete } = props;
  const { t } = useTranslation();
  const activeTaskId = useActiveChat((chat) => chat?.activeTaskId);
  // Files can be attached if no run is current or if the current run is the active task. With the
  // current run "a" and the active task "b" this is false, so the button gets no task and is
  // disabled.
  const isNext = currentRunId === undefined || currentRunId === activeTaskId;
  // An item without a relative path adds nothing to the lookup.
  const paths = items.flatMap(({ file }) => file.relativePath ?? []);
  // The files of a shared task aren't in the user's folder, even if others there have the same paths.
  const isPlayback = useActiveTask((task) => task?.type === 'share');
  const { found, pending } = useSessionFiles(isPlayback ? null : projectId, paths);
  const openable = useMemo(() => findOpenableFiles(items, found), [items, found]);
  // The text for an empty list waits for the history, because until then more files may turn up.
  return (
    <PanelSection
      title={t('layout.session-panel-files')}
      count={countCurrent(items)}
      headerAction={
        <AttachButton projectId={projectId} taskId={(isNext && activeTaskId) || undefined} />
      }
    >
      {items.length === 0 && isComplete && (
        <p className="px-3 py-2 text-ds-ink-subtle-default text-ds-text-base">
          {t('layout.session-panel-files-empty')}
        </p>
      )}
      <PanelList items={items} textOf={({ file }) => file.name}>
        {({ id, file }) => {
          // Without a preview the row gets no click handler and so isn't a button. The mark also
          // needs the path to be no longer pending, or files would be called unavailable while
          // they are still looked for.
          const preview = openable.get(id);
          return (
            <PanelRow
              leading={<IconGlyph icon={File} />}
              label={file.name}
              onClick={preview && (() => getPageTabStore().openFilePreview(preview))}
              trailing={
                !preview &&
                !pending.has(file.relativePath ?? '') && (
                  <span className="shrink-0 text-ds-ink-subtle-default text-ds-text-meta">
                    {t(
                      isPlayback ? 'chat.file-not-shared' : 'layout.session-panel-file-unavailable',
                    )}
                  </span>
                )
              }
            />
          );
        }}
      </PanelList>
    </PanelSection>
  );
});
