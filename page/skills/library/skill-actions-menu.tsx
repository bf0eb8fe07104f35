/*
 * Offers the actions for one library entry, chosen by its kind. A Space skill leads to the profile
 * of its Space, where it is managed; a skill of this computer can be tried in a chat, and a
 * `global` one also deleted. Deletion only sets the target in the skills context, so the
 * confirmation happens outside this menu.
 */
import { Ellipsis } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import type { SkillLibraryEntry } from './library-entries.ts';
import { useSkills } from './skills-context.ts';
import { useDetailState } from './use-detail-state.ts';

export function SkillActionsMenu({ entry }: { entry: SkillLibraryEntry }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { loading, pendingIds, setDeleteTarget } = useSkills();
  const detailState = useDetailState();
  // TypeScript narrows `entry` through this constant, which works only as long as `entry` isn't
  // reassigned.
  const { kind, name } = entry;
  // Space entries have no record and so are never pending by themselves; only loading blocks their
  // menu.
  const isBusy = loading || (kind !== 'space' && pendingIds.has(entry.skill.id));

  // Opens the start of the workspace with a prompt about this skill in the address. The prompt is
  // encoded because a name with `&` or `#` would otherwise cut it short.
  function tryInChat(): void {
    getPageTabStore().showWorkspaceStart();
    const prompt = t('agents.try-skill-prompt', { name });
    void navigate(`/?skill_prompt=${encodeURIComponent(prompt)}`);
  }
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={isBusy}>
        <IconButton label={t('agents.library-actions', { name })}>
          <Ellipsis aria-hidden />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {kind === 'space' ? (
          <DropdownMenuItem
            onSelect={() =>
              void navigate(spaceDetailPath(entry.spaceId, 'workspace-profile'), {
                state: detailState,
              })
            }
          >
            {t('agents.library-manage-profile')}
          </DropdownMenuItem>
        ) : (
          <DropdownMenuItem disabled={isBusy || !entry.skill.enabled} onSelect={tryInChat}>
            {t('agents.try-in-chat')}
          </DropdownMenuItem>
        )}
        {kind === 'global' && (
          <DropdownMenuItem
            disabled={isBusy}
            onSelect={() => setDeleteTarget(entry.skill)}
            className="text-ds-error-text"
          >
            {t('agents.delete-skill')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
