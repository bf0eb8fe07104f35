/**
 * Sorts failure messages and task texts into fixed categories for the usage events. Both lists go
 * through firstMatch, so the order of the rules decides: a message that says both 'model' and
 * 'timeout' is reported as 'model'.
 */
const RUN_ERRORS: [RegExp, string][] = [
  [/backend.*(ready|not)|(ready|not).*backend/s, 'backend_unavailable'],
  [/already processing/, 'single_agent_busy'],
  [/model/, 'model'],
  [/mcp|tool/, 'tool_or_mcp'],
  [/network|timeout|fetch/, 'network'],
];

export function classifyRunError(message: string): string {
  return firstMatch(RUN_ERRORS, message) ?? 'unknown';
}

/**
 * 'Write a script' counts as coding, because 'script' is tested before 'write'. Rules without a
 * closing boundary also take longer words: 'analy' covers 'analysis'.
 */
const TASK_CATEGORIES: [RegExp, string][] = [
  [
    /\b(code|coding|bug|debug|refactor|api|repo|git|deploy|compile|script|function|python|javascript|typescript)\b/,
    'coding',
  ],
  [/\b(data|csv|excel|spreadsheet|dataset|sql|chart|graph|statistic|analy)/, 'data_analysis'],
  [
    /\b(browse|browser|website|web page|navigate|crawl|scrape|automate|fill.*form)/s,
    'web_automation',
  ],
  [/\b(pdf|document|slide|presentation|ppt|word file|doc\b|convert.*file)/s, 'document'],
  [/\b(email|slack|message|notify|calendar|meeting|invite)\b/, 'communication'],
  [/\b(design|logo|figma|mockup|diagram|wireframe|image|illustration)\b/, 'design'],
  [
    /\b(write|blog|article|essay|draft|post|copywrit|content|translate|summarise|summarize)/,
    'writing',
  ],
  [/\b(research|find|search|investigate|gather|compare|look up|report on)/, 'research'],
];

export function classifyTaskCategory(text: string): string {
  if (!text.trim()) return 'unknown';
  return firstMatch(TASK_CATEGORIES, text) ?? 'other';
}

/** In characters. What a text is about shows at its beginning, and a pasted file would take long. */
const READ_LENGTH = 20_000;

/**
 * The patterns are in lower case, so the text is lowered first. They have no global flag, so
 * test() keeps no position between calls.
 */
function firstMatch(rules: [RegExp, string][], text: string): string | undefined {
  const words = text.slice(0, READ_LENGTH).toLowerCase();
  return rules.find(([pattern]) => pattern.test(words))?.[1];
}
