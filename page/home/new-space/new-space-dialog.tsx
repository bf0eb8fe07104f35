import { FolderOpen, LoaderCircle, Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';

interface NewSpaceDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Like the next one, resolves to whether the new Space is now open. */
  onStartFromScratch: () => Promise<boolean>;
  onUseLocalFolder: () => Promise<boolean>;
}

const CHOICES = [
  {
    id: 'onStartFromScratch',
    Icon: Sparkles,
    name: 'layout.workspace-start-from-scratch',
    about: 'layout.workspace-start-from-scratch-description',
  },
  {
    id: 'onUseLocalFolder',
    Icon: FolderOpen,
    name: 'layout.workspace-use-local-folder',
    about: 'layout.workspace-use-local-folder-description',
  },
] as const;
type ChoiceId = (typeof CHOICES)[number]['id'];

export function NewSpaceDialog({ open, onOpenChange, ...actions }: NewSpaceDialogProps) {
  const { t } = useTranslation();
  const canPickFolders = useHost().desktopApi !== undefined;
  const [running, setRunning] = useState<ChoiceId | null>(null);

  async function choose(id: ChoiceId): Promise<void> {
    if (running) return;
    setRunning(id);
    const isDone = await actions[id]().finally(() => setRunning(null));
    if (isDone) onOpenChange(false);
  }

  return (
    <Dialog open={open} onOpenChange={(isOpen) => !running && onOpenChange(isOpen)}>
      <DialogContent size="sm" showCloseButton={!running}>
        <DialogHeader
          title={t('layout.create-new-space')}
          subtitle={t('layout.create-new-space-description')}
        />
        <DialogContentSection className="pt-0.5">
          {/* biome-ignore lint/a11y/useSemanticElements: nothing here is a field. */}
          <div role="group" aria-label={t('layout.new-space-options')} className="grid gap-2">
            {CHOICES.map(({ id, Icon, name, about }) => {
              const isOffered = id !== 'onUseLocalFolder' || canPickFolders;
              return (
                <button
                  key={id}
                  type="button"
                  aria-disabled={running !== null || !isOffered}
                  aria-busy={running === id}
                  onClick={() => isOffered && void choose(id)}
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
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}
