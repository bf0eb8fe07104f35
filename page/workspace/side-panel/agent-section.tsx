/*
 * Lists either the agents or the subagents of a session in a foldable section, and draws the
 * avatar for its rows. A flag picks the part of the agents to show, and a click on a row hands the
 * agent to the caller.
 */
import { memo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { AgentAvatar } from '../agents/agent-avatar.tsx';
import { countCurrent, type SessionAgent, shownAgentName } from '../run-reader/index.ts';
import { PanelList, PanelRow, PanelSection } from './panel-section.tsx';

interface Props {
  title: string;
  /** The agents of both sections. */
  agents: SessionAgent[];
  subagent: boolean;
  /** While agents are at work, the section is open until the user closes it. */
  isLive: boolean;
  headerAction?: ReactNode;
  onSelect(agent: SessionAgent): void;
}

export const AgentSection = memo(function AgentSection(props: Props) {
  const { title, agents, subagent: isSubagent, isLive, headerAction, onSelect } = props;
  // Both the count and the rows start from this part, so agents of the other kind affect neither.
  const own = agents.filter(({ subagent }) => subagent === isSubagent);
  const { t } = useTranslation();
  // Gives both the row's label and the text that the list gets for it, so the two agree even for
  // an agent without a name.
  const nameOf = ({ name, subagent }: SessionAgent) =>
    shownAgentName(name) || t(subagent ? 'layout.session-panel-subagent' : 'agents.agent');
  return (
    <PanelSection
      title={title}
      count={countCurrent(own)}
      isOpenByDefault={isLive}
      headerAction={headerAction}
    >
      <PanelList items={own} textOf={nameOf}>
        {(agent) => (
          <PanelRow
            leading={<PanelAgentAvatar agent={agent} />}
            label={nameOf(agent)}
            onClick={() => onSelect(agent)}
          />
        )}
      </PanelList>
    </PanelSection>
  );
});

/**
 * Takes the full size of its parent, so the place of use decides how large it is: a row gives it
 * size-4, the details dialog size-9.
 */
export function PanelAgentAvatar({ agent }: { agent: SessionAgent }) {
  const { name, subagent, provider, model, avatarSeed } = agent;
  return (
    <span className="flex size-full overflow-hidden rounded-4">
      <AgentAvatar
        agentType={subagent ? 'subagent' : 'agent'}
        agentName={name}
        provider={provider}
        model={model}
        avatarSeed={avatarSeed}
        fullBleed
      />
    </span>
  );
}
