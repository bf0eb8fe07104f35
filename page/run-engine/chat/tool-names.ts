import { capitalizeFirst } from '#page/foundation/texts/formats.ts';
import { translate } from '#page/foundation/texts/translation.ts';

/** Keyed by toolkit name, exactly as it appears in a run's steps. */
const TOOLKITS = {
  'Terminal Toolkit': 'chat.toolkit-terminal',
  'File Toolkit': 'chat.toolkit-file',
  'File Write Toolkit': 'chat.toolkit-file-write',
  'Browser Toolkit': 'chat.toolkit-browser',
  'Search Toolkit': 'chat.toolkit-search',
  'Skill Toolkit': 'chat.toolkit-skill',
  'Memory Toolkit': 'chat.toolkit-memory',
  'Note Taking Toolkit': 'chat.toolkit-note-taking',
  'Human Toolkit': 'chat.human-toolkit',
  'Remote Agent': 'chat.toolkit-remote-agent',
} as const;

const ACTIONS = {
  'shell exec': 'chat.tool-shell-exec',
  'list files': 'chat.tool-list-files',
  'read file': 'chat.tool-read-file',
  'search files': 'chat.tool-search-files',
  'write to file': 'chat.tool-write-to-file',
  'edit file': 'chat.tool-edit-file',
  'visit page': 'chat.tool-visit-page',
  'read page': 'chat.tool-read-page',
  click: 'chat.tool-click',
  type: 'chat.tool-type',
  search: 'chat.tool-search',
  'load skill': 'chat.tool-load-skill',
  remember: 'chat.tool-remember',
  'search notes': 'chat.tool-search-notes',
  'ask human via gui': 'chat.tool-ask-human',
  'hand over task': 'chat.tool-hand-over-task',
  'wait for connector': 'chat.tool-wait-for-connector',
  'list chats': 'chat.tool-list-chats',
  'send message': 'chat.tool-send-message',
} as const;

/** A toolkit that nobody has named here keeps its own name. */
export function toolkitLabel(name: string): string {
  return isKeyOf(TOOLKITS, name) ? translate(TOOLKITS[name]) : name;
}

/** What the agent did with a toolkit, for example "Read file". */
export function toolActionLabel(toolkit: string, method: string): string {
  if (isSearch(toolkit, method)) return translate('chat.tool-search');
  return isKeyOf(ACTIONS, method) ? translate(ACTIONS[method]) : capitalizeFirst(method);
}

export function formatToolTitle(toolkit: string, method: string): string {
  return [toolkitLabel(toolkit), toolActionLabel(toolkit, method)].filter(Boolean).join(' · ');
}

/** Methods are named after their search engine, such as "search google". */
export function isSearch(toolkit: string, method: string): boolean {
  return (
    normalizeToolToken(toolkit) === 'searchtoolkit' &&
    normalizeToolToken(method).startsWith('search')
  );
}

/** Its input and output are a question and its answer, which are shown separately. */
export function isAskHumanTool(toolkit: string, method: string): boolean {
  return (
    normalizeToolToken(toolkit) === 'humantoolkit' &&
    normalizeToolToken(method) === 'askhumanviagui'
  );
}

/** Preparing an agent is reported as a call of a tool too. */
export function isPreparation(method: string): boolean {
  return ['register agent', 'clone for new session'].includes(method.toLowerCase());
}

/** Names are written in many ways: "search_google", "Search Google". */
export function normalizeToolToken(text = ''): string {
  return text.toLowerCase().replace(/[^a-z\d]+/g, '');
}

function isKeyOf<Table extends object>(table: Table, key: PropertyKey): key is keyof Table {
  return Object.hasOwn(table, key);
}
