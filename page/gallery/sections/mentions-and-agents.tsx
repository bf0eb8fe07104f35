/*
 * Shows rich text with its mentions, a row of service icons and a card for each entry in the agent
 * catalogue. The sample task is plain text that goes through tokenizeRichText and then
 * renderRichTextHtml, whose HTML string is put into the paragraph. The icons are looked up by
 * service name, and the agent cards take their colours from class names held in the catalogue.
 */
import { brandIconFor, CONNECTOR_DOT_ICON } from '#page/kit/brand-icons/index.ts';
import { AgentTypeCatalog } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { buildConnectorToken, renderRichTextHtml, tokenizeRichText } from '#page/kit/rich-text.ts';

const SKILLS = [
  '#report',
  '#meeting-notes',
  '#table-analysis',
  '#web-research',
  '#docx',
  '#slides',
];
/**
 * Mixes several kinds of input in one string: the skills joined by spaces, a URL followed directly
 * by a comma, a connector token followed by a full stop, a line break and a bare @ mention.
 */
const TASK = `Write the ${SKILLS.join(' ')} from https://example.com/minutes, and tell ${buildConnectorToken('Google Calendar')}.\nThen ask @slack.`;
/**
 * The names are lookup arguments for brandIconFor as well as keys and alt texts, so a duplicate
 * would clash as a key.
 */
const SERVICES = [
  ...['Notion', 'Slack', 'Google Calendar', 'Gmail', 'LinkedIn', 'Lark', 'RAG', 'Telegram'],
  ...['WhatsApp', 'X', 'Reddit', 'GitHub', 'Cursor', 'VS Code'],
];

export default function MentionsAndAgents() {
  return (
    <div className="flex flex-col gap-6">
      <p
        className="max-w-lg leading-6"
        // biome-ignore lint/security/noDangerouslySetInnerHtml: every piece of it is escaped.
        dangerouslySetInnerHTML={{ __html: renderRichTextHtml(tokenizeRichText(TASK)) }}
      />
      <div className="flex flex-wrap gap-3">
        {SERVICES.map((name) => (
          <img key={name} src={brandIconFor(name)} alt={name} title={name} className="size-6" />
        ))}
        <img src={CONNECTOR_DOT_ICON} alt="" className="size-3 self-center" />
      </div>
      <div className="flex flex-wrap gap-4">
        {Object.values(AgentTypeCatalog).map((agent) => (
          <div
            key={agent.name}
            className={joinClassNames(
              'flex items-center gap-2 rounded-card border p-2',
              agent.borderColor,
            )}
          >
            {agent.icon}
            <span
              className={joinClassNames(
                'rounded-4 px-1.5 font-medium',
                agent.textColor,
                agent.bgColorLight,
              )}
            >
              {agent.name}
            </span>
            <span className={joinClassNames('size-3 rounded-full', agent.bgColor)} />
            <span className={joinClassNames('size-3 rounded-full', agent.shapeColor)} />
          </div>
        ))}
      </div>
    </div>
  );
}
