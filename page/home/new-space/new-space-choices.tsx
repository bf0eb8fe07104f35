/*
 * Shows the ways to get a new Space as a group of buttons, either the first choices or the ways to
 * import. Two of them run a creation that the parent supplies; the others just move the dialog to
 * another page. `run` ties a creation to this component: it marks the choice as busy, keeps the
 * means to abort it, and reports back through onDone if the Space opened. While a creation runs,
 * the buttons ignore clicks.
 */
import {
  AtSign,
  FolderOpen,
  LoaderCircle,
  type LucideIcon,
  Package,
  Puzzle,
  Sparkles,
} from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';

/**
 * The first two are pages of choices, which NewSpaceChoices can show; the last two are where its
 * import choices lead.
 */
export type NewSpacePage = 'options' | 'bundle-options' | 'workspace-bundle' | 'agent-plugin';

/** Both resolve to whether the new Space is now open. */
export interface SpaceActions {
  /**
   * The signal is aborted when the choices unmount, so an action can tell after a wait that nobody
   * expects the Space any more.
   */
  onStartFromScratch: (cancelled: AbortSignal) => Promise<boolean>;
  onUseLocalFolder: (cancelled: AbortSignal) => Promise<boolean>;
}

/**
 * `as const` keeps the text keys as literal types, and `satisfies` checks that each entry has an
 * icon and both texts without widening them. ChoiceId comes from the keys, so a new entry here
 * also demands one in `act`.
 */
const CHOICES = {
  scratch: {
    Icon: Sparkles,
    name: 'layout.workspace-start-from-scratch',
    about: 'layout.workspace-start-from-scratch-description',
  },
  folder: {
    Icon: FolderOpen,
    name: 'layout.workspace-use-local-folder',
    about: 'layout.workspace-use-local-folder-description',
  },
  bundle: {
    Icon: Package,
    name: 'layout.workspace-import-from-bundle',
    about: 'layout.workspace-import-from-bundle-description',
  },
  handle: {
    Icon: AtSign,
    name: 'layout.workspace-add-bundle-name',
    about: 'layout.workspace-add-bundle-name-description',
  },
  plugin: {
    Icon: Puzzle,
    name: 'layout.agent-plugin-import-as-bundle',
    about: 'layout.agent-plugin-import-as-bundle-description',
  },
} as const satisfies Record<string, { Icon: LucideIcon; name: string; about: string }>;
type ChoiceId = keyof typeof CHOICES;

interface NewSpaceChoicesProps {
  page: 'options' | 'bundle-options';
  actions: SpaceActions;
  onPage: (page: NewSpacePage) => void;
  onDone: () => void;
}

export function NewSpaceChoices({ page, actions, onPage, onDone }: NewSpaceChoicesProps) {
  const { t } = useTranslation();
  // Without the desktop API the folder choice stays in the list, but it is disabled and its
  // description gives way to a notice.
  const canPickFolders = useHost().desktopApi !== undefined;
  const [running, setRunning] = useState<ChoiceId | null>(null);
  const canImportPlugins = buildSettings.isRemoteControlAndPluginImportEnabled;
  const imports: ChoiceId[] = canImportPlugins ? ['handle', 'plugin'] : ['handle'];
  const shown: ChoiceId[] = page === 'options' ? ['scratch', 'folder', 'bundle'] : imports;

  // A ref, because the cleanup on unmounting has to reach the latest controller, which it couldn't
  // see through state captured at the first render.
  const creation = useRef<AbortController>(undefined);
  // Whoever closes the dialog doesn't wait for the Space any more.
  useEffect(() => () => creation.current?.abort(), []);

  // Each run gets a controller of its own, since an aborted signal can't be used again. `signal`
  // is held in a constant, so the check after the wait concerns this run whatever the ref holds by
  // then.
  async function run(id: ChoiceId, action: SpaceActions[keyof SpaceActions]): Promise<void> {
    setRunning(id);
    creation.current = new AbortController();
    const { signal } = creation.current;
    // The buttons are freed whether the action resolves or rejects. With false the choices stay
    // for another attempt, and after an abort onDone is left out, because the dialog has already
    // moved on.
    const isDone = await action(signal).finally(() => setRunning(null));
    if (isDone && !signal.aborted) onDone();
  }
  // As a Record over ChoiceId it must cover choices that aren't shown on the current page too.
  const act: Record<ChoiceId, () => void> = {
    scratch: () => void run('scratch', actions.onStartFromScratch),
    folder: () => void run('folder', actions.onUseLocalFolder),
    bundle: () => onPage('bundle-options'),
    handle: () => onPage('workspace-bundle'),
    plugin: () => onPage('agent-plugin'),
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: nothing here is a field.
    <div
      role="group"
      aria-label={t(
        page === 'options' ? 'layout.new-space-options' : 'layout.workspace-bundle-import-options',
      )}
      className="grid gap-2"
    >
      {shown.map((id, index) => {
        const { Icon, name, about } = CHOICES[id];
        const isOffered = id !== 'folder' || canPickFolders;
        // aria-disabled leaves the button focusable, so keyboard focus isn't lost when a creation
        // starts. It doesn't stop clicks, which is why onClick repeats both conditions.
        return (
          <button
            key={id}
            type="button"
            // biome-ignore lint/a11y/noAutofocus: the choices came because the user asked for them.
            autoFocus={index === 0}
            aria-disabled={running !== null || !isOffered}
            aria-busy={running === id}
            onClick={() => isOffered && running === null && act[id]()}
            className="flex cursor-pointer items-center gap-3 rounded-card border border-ds-hairline-default-default bg-ds-neutral-default-default p-3 text-start outline-none transition-colors hover:bg-ds-neutral-default-hover focus-visible:ring-2 focus-visible:ring-ds-ring-focus aria-disabled:cursor-default aria-disabled:not-aria-busy:bg-transparent aria-disabled:not-aria-busy:text-ds-ink-muted-default"
          >
            <span className="flex size-9 shrink-0 items-center justify-center rounded-field bg-ds-neutral-subtle-default text-ds-ink-muted-default">
              {running === id ? (
                <LoaderCircle aria-hidden className="size-icon-md animate-spin" />
              ) : (
                <Icon aria-hidden className="size-icon-md" />
              )}
            </span>
            <span className="min-w-0">
              <span className="block font-medium">{t(name)}</span>
              <span className="block text-ds-ink-muted-default text-ds-text-meta">
                {t(isOffered ? about : 'layout.workspace-folder-binding-local-only')}
              </span>
            </span>
          </button>
        );
      })}
    </div>
  );
}
