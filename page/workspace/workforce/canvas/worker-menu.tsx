/*
 * Gives an agent a small menu for editing or deleting it, provided that it is found among the
 * workers in the user's list. The worker found there feeds both the editor and the deletion, while
 * the agent itself lends its name to the button's label.
 */
import { Ellipsis, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { WorkerEditor } from '../../agents/editor/index.ts';
import { findOwnWorker } from '../../agents/workforce.ts';
import { useActiveTask } from '../../chat/use-active-task.ts';

/** The user's own workers can be changed until the task begins. */
export function WorkerMenu({ agent }: { agent: TaskAgent }) {
  const { t } = useTranslation();
  const workers = useWorkerList();
  // With no active task this compares undefined to 0 and is false, so the menu stays hidden then
  // too.
  const isNew = useActiveTask((task) => task?.messages.length === 0);
  const [isEditing, setIsEditing] = useState(false);
  const worker = findOwnWorker(workers, agent);
  if (!worker || !isNew) return null;
  // Deleting stores a new list without the entries of this worker's type, so entries that shared a
  // type would go together. The editor hangs on the same check as the menu: a first message that
  // arrives during editing removes both.
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <IconButton label={t('layout.more-actions-for', { name: agent.name })}>
            <Ellipsis />
          </IconButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={() => setIsEditing(true)}>
            <IconGlyph icon={Pencil} />
            {t('workforce.edit')}
          </DropdownMenuItem>
          <DropdownMenuItem
            onSelect={() =>
              getAuthStore().setWorkerList(workers.filter((one) => one.type !== worker.type))
            }
            className="text-ds-error-text"
          >
            <IconGlyph icon={Trash2} />
            {t('workforce.delete')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {isEditing && <WorkerEditor open onOpenChange={setIsEditing} worker={worker} />}
    </>
  );
}
