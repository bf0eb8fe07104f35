import { translate } from '#page/foundation/texts/translation.ts';

export const SINGLE_AGENT_NAME = 'Zarno Agent';

/** Plans a team's work and has no subtask of its own. */
export const LEADER = 'coordinator_agent';

/** The type of a user's own worker is its name. */
export function agentDisplayName(type: string): string {
  switch (type) {
    case 'developer_agent':
      return translate('chat.developer-agent');
    case 'browser_agent':
      return translate('chat.browser-agent');
    case 'document_agent':
      return translate('chat.document-agent');
    case 'multi_modal_agent':
      return translate('chat.multimodal-agent');
    case 'social_media_agent':
      return translate('chat.social-media-agent');
    case 'single_agent':
      return translate('chat.zarno-agent');
    default:
      return type;
  }
}

/** The backend sometimes puts the module in front of the name. */
export function isSingleAgentName(name: string | undefined): boolean {
  return lastPart(name) === 'single_agent';
}

export function lastPart(name = ''): string {
  return name.slice(name.lastIndexOf('.') + 1);
}
