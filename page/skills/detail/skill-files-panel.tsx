/*
 * Shows the files of the user's own skill in a folder view, or, for a skill from a space, a notice
 * with a way to the space's profile. The file list is fetched first and is either loading, failed
 * or not empty. The text of a file is fetched separately, when the folder view asks for it. The
 * skill's main file is preferred as the first one and shown without its front matter.
 */
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { splitFrontMatter } from '#api/skill-markdown.ts';
import { loadFetchedFolder } from '#page/files/index.ts';
import { extensionOf, lastPathSegment } from '#page/foundation/file-names.ts';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { Button } from '#page/kit/components/button.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import type {
  OwnSkillEntry,
  SkillLibraryEntry,
  SpaceSkillEntry,
} from '../library/library-entries.ts';
import { useDetailState } from '../library/use-detail-state.ts';
import { fetchSkillFile, fetchSkillFiles } from '../skills-api.ts';

const FetchedFolder = shownWhenLoaded(loadFetchedFolder);

/**
 * Matched against the whole relative path in any letter case, so "skill.md" counts and
 * "docs/SKILL.md" doesn't.
 */
const MAIN_FILE = /^skill\.md$/i;

/** The skill's files, if this computer has them. */
export function SkillFilesPanel({ entry }: { entry: SkillLibraryEntry }) {
  // The key mounts the list anew for another folder, so it starts as loading and doesn't show the
  // previous folder's files.
  return entry.kind === 'space' ? (
    <SpaceSkill entry={entry} />
  ) : (
    <OwnSkillFiles key={entry.skill.skillDirName} entry={entry} />
  );
}

/**
 * Nothing is fetched for such a skill; its reference is shown instead of files.
 */
function SpaceSkill({ entry: { spaceId, ref } }: { entry: SpaceSkillEntry }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const state = useDetailState();
  return (
    <div
      role="status"
      className="flex flex-1 flex-col items-center justify-center gap-ds-12 p-6 text-center text-ds-ink-muted-default text-ds-text-base"
    >
      <p className="max-w-md">{t('agents.library-profile-files-unavailable')}</p>
      <code className="wrap-anywhere rounded-4 bg-ds-neutral-muted-default px-2 py-1 text-ds-text-meta">
        {ref}
      </code>
      <Button
        variant="secondary"
        size="sm"
        onClick={() => void navigate(spaceDetailPath(spaceId, 'workspace-profile'), { state })}
      >
        {t('agents.library-manage-profile')}
      </Button>
    </div>
  );
}

function OwnSkillFiles({ entry: { name, skill } }: { entry: OwnSkillEntry }) {
  const { t } = useTranslation();
  const { files, retry } = useSkillFiles(skill.skillDirName);
  // Stays the same function as long as the folder does. The empty folder name only satisfies the
  // type: without a folder the listing fails, and the folder view isn't rendered.
  const readFile = useCallback(
    ({ relativePath = '' }: PreviewFile) => fetchSkillFile(skill.skillDirName ?? '', relativePath),
    [skill.skillDirName],
  );

  if (files === 'loading' || files === 'failed') {
    const hasFailed = files === 'failed';
    return (
      <div
        role={hasFailed ? 'alert' : 'status'}
        className="flex flex-1 flex-col items-center justify-center gap-ds-12 p-6 text-ds-ink-muted-default text-ds-text-base"
      >
        <p>{t(hasFailed ? 'agents.library-files-failed' : 'agents.library-loading-files')}</p>
        {hasFailed && (
          <Button variant="secondary" size="sm" onClick={retry}>
            {t('agents.library-retry')}
          </Button>
        )}
      </div>
    );
  }
  // An empty list counts as a failure, so there is a first file here. The check below is for the
  // type.
  const [first] = files;
  return (
    first && (
      <FetchedFolder
        name={name}
        files={files}
        firstFile={files.find(isMainFile) ?? first}
        readFile={readFile}
        bodyOf={withoutFrontMatter}
        failureText={t('agents.library-files-failed')}
        retryText={t('agents.library-retry')}
      />
    )
  );
}

function useSkillFiles(folder: string | undefined) {
  const [files, setFiles] = useState<PreviewFile[] | 'loading' | 'failed'>('loading');
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again.
  useEffect(() => {
    // An answer that comes after the folder changed, a retry began or the panel went away is
    // dropped.
    let isCurrent = true;
    // The failure is turned into a value before the check, so a late failure is dropped just like
    // a late list.
    void listSkillFiles(folder)
      .catch(() => 'failed' as const)
      .then((found) => isCurrent && setFiles(found));
    return () => {
      isCurrent = false;
    };
  }, [folder, attempt]);
  return {
    files,
    // Loading is set at once to replace the error message, and the raised count makes the effect
    // run again.
    retry() {
      setFiles('loading');
      setAttempt(attempt + 1);
    },
  };
}

/**
 * Throws for a missing folder, a refused request and an empty list alike, so the panel needs just
 * one failed state.
 */
async function listSkillFiles(folder: string | undefined): Promise<PreviewFile[]> {
  const { success, files } = folder ? await fetchSkillFiles(folder) : { success: false, files: [] };
  if (!success || files.length === 0) throw new Error('The skill has no files');
  // "docs/a.md" becomes a file named "a.md" that is sorted by its full path. A null size or type
  // becomes undefined.
  return files
    .map(({ path, size, mimeType }) => ({
      name: lastPathSegment(path),
      path,
      relativePath: path,
      type: extensionOf(path),
      size: size ?? undefined,
      mimeType: mimeType ?? undefined,
      isRemote: true,
    }))
    .sort((a, b) => a.relativePath.localeCompare(b.relativePath));
}

function isMainFile({ relativePath = '' }: PreviewFile): boolean {
  return MAIN_FILE.test(relativePath);
}

/**
 * Other Markdown files keep their front matter, since only in the main file does it describe the
 * skill.
 */
function withoutFrontMatter(file: PreviewFile, text: string): string {
  return isMainFile(file) ? splitFrontMatter(text).body : text;
}
