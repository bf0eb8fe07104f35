/*
 * Renders the content of a dialog about one agent: a header, the avatar beside a description, and
 * badges for its tools. A missing name or description is replaced by a translated text that
 * depends on whether the agent is a subagent. Without tools, the last section is left out together
 * with its heading.
 */
import { useTranslation } from 'react-i18next';
import { Badge } from '#page/kit/components/badge.tsx';
import { DialogContentSection, DialogHeader } from '#page/kit/components/dialog.tsx';
import { toolkitLabel } from '#page/run-engine/chat/index.ts';
import { type SessionAgent, shownAgentName } from '../run-reader/index.ts';
import { PanelAgentAvatar } from './agent-section.tsx';

export function AgentDetails({ agent }: { agent: SessionAgent }) {
  const { t } = useTranslation();
  const { subagent, name, description, tools } = agent;
  const kind = t(subagent ? 'layout.session-panel-subagent' : 'layout.session-panel-agent');
  // A subagent without a name is titled as a remote one, while its subtitle still gives the
  // general kind. For an agent that isn't a subagent, title and subtitle are then the same text.
  const nameless = subagent ? t('layout.session-panel-remote-subagent') : kind;
  return (
    <>
      <DialogHeader title={shownAgentName(name) || nameless} subtitle={kind} />
      <DialogContentSection className="flex flex-col gap-4 text-ds-text-base">
        <div className="flex items-start gap-3">
          <span className="size-9 shrink-0 overflow-hidden rounded-field">
            <PanelAgentAvatar agent={agent} />
          </span>
          <p
            dir="auto"
            className="wrap-anywhere min-w-0 whitespace-pre-wrap text-ds-ink-muted-default"
          >
            {description ||
              t(
                subagent
                  ? 'layout.session-panel-subagent-description'
                  : 'layout.session-panel-agent-description',
              )}
          </p>
        </div>
        {tools.length > 0 && (
          <section className="flex flex-col gap-2">
            <h3 className="font-semibold text-ds-text-meta">{t('layout.capabilities')}</h3>
            <div className="flex flex-wrap gap-1.5">
              {tools.map((tool) => (
                <Badge key={tool} variant="secondary" className="bg-ds-neutral-default-default">
                  {toolkitLabel(tool)}
                </Badge>
              ))}
            </div>
          </section>
        )}
      </DialogContentSection>
    </>
  );
}
