/*
 * Shows the output of a developer agent's subtasks, one terminal for each that has written
 * something. A single terminal gets the whole area, any other number goes to the card grid, which
 * also has the text for none. The count in the header covers all subtasks: with three, two of them
 * ended and one with output, it reads 2/3 above one terminal.
 */
import { useTranslation } from 'react-i18next';
import { AGENT_ICONS, findAgentType } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { hasEnded, type TaskAgent } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { agentName } from '../../run-reader/index.ts';
import { CardGrid } from '../card-grid.tsx';
import { WorkspaceHeader } from '../workspace-header.tsx';
import { AgentOutputTerminal } from './agent-output-terminal.tsx';

/** What the commands of a developer agent write. */
export function DeveloperAgentWorkspace({ task, agent }: { task: ShownTask; agent: TaskAgent }) {
  const { t } = useTranslation();
  const { type, tasks } = agent;
  const { textColor, bgColorLight } = findAgentType(type) ?? {};
  // Returning an empty array drops a subtask without output, so the list's length tells which
  // layout is used.
  const terminals = tasks.flatMap(({ id, terminal }) =>
    terminal?.length ? { id, content: <AgentOutputTerminal content={terminal} /> } : [],
  );
  // Undefined when there are no terminals. Once a second one appears, the first moves into the
  // grid and is mounted anew, which loses what was typed in it.
  const [only] = terminals;
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-3">
      <WorkspaceHeader task={task}>
        <h3
          className={joinClassNames(
            'flex items-center gap-1.5 rounded-field px-2 py-1 font-semibold text-ds-text-base',
            textColor,
            bgColorLight,
          )}
        >
          <IconGlyph icon={AGENT_ICONS.developer_agent} />
          {agentName(agent)}
        </h3>
        <span className="text-ds-ink-muted-default text-ds-text-meta tabular-nums">
          {tasks.filter(hasEnded).length}/{tasks.length}
        </span>
      </WorkspaceHeader>
      {only && terminals.length === 1 ? (
        <div className="min-h-0 flex-1 overflow-hidden rounded-card">{only.content}</div>
      ) : (
        <CardGrid cards={terminals} emptyText={t('workforce.no-output')} />
      )}
    </div>
  );
}
