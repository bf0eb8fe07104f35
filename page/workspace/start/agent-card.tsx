/*
 * Shows an agent as an avatar that opens a menu for editing, duplicating and deleting it. The card
 * does none of this itself: the caller passes the actions, and by leaving one out decides that it
 * isn't available for this agent.
 */
import { Copy, type LucideIcon, Pencil, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { AgentAvatar } from '../agents/agent-avatar.tsx';
import { agentName } from '../run-reader/index.ts';

/** An entry is disabled if its handler is missing. */
export interface AgentActions {
  /**
   * Gets no agent or id, so the caller has to bind each action to the agent of its card.
   */
  onEdit?: () => void;
  onDuplicate?: () => void;
  onDelete?: () => void;
}

interface Props {
  agent: TaskAgent;
  /**
   * Changes the look alone: other cards are dimmed until the pointer is over them, but their menus
   * work the same.
   */
  isActive: boolean;
  actions: AgentActions;
}

export function AgentCard({ agent, isActive, actions }: Props) {
  const { t } = useTranslation();
  // Serves as the tooltip and as the button's accessible name, because the button shows just the
  // avatar.
  const name = agentName(agent);
  return (
    <DropdownMenu>
      <TooltipSimple content={name} side="top" sideOffset={8}>
        <DropdownMenuTrigger
          aria-label={name}
          className={joinClassNames(
            FOCUS_RING_CLASS,
            'size-10 shrink-0 cursor-pointer overflow-hidden rounded-[12px] transition-opacity hover:opacity-100',
            !isActive && 'opacity-80',
          )}
        >
          <AgentAvatar agentType={agent.type} agentName={agent.name} fullBleed />
        </DropdownMenuTrigger>
      </TooltipSimple>
      <DropdownMenuContent align="start" sideOffset={8}>
        <Entry icon={Pencil} label={t('workforce.edit')} onSelect={actions.onEdit} />
        <Entry icon={Copy} label={t('workforce.duplicate')} onSelect={actions.onDuplicate} />
        <Entry
          icon={Trash2}
          label={t('workforce.delete')}
          onSelect={actions.onDelete}
          className="text-ds-error-text"
        />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface EntryProps {
  icon: LucideIcon;
  label: string;
  onSelect?: () => void;
  className?: string;
}

/**
 * The handler does double duty, as the action and as the switch that enables the entry. A caller
 * that wants to disable an entry must pass undefined, and not a function that does nothing.
 */
function Entry({ icon, label, onSelect, className }: EntryProps) {
  return (
    <DropdownMenuItem disabled={!onSelect} onSelect={onSelect} className={className}>
      <IconGlyph icon={icon} />
      {label}
    </DropdownMenuItem>
  );
}
