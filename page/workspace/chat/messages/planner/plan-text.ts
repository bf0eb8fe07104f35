export interface PlanText {
  tasks: string[];
  /** The last one is still being written. */
  isStreaming: boolean;
}

const OPEN = '<task>';
const CLOSE = '</task>';

/** Parses a plan while it is streaming in, with each subtask between tags. */
export function parseTaskTags(text: string): PlanText {
  const tasks = [...text.matchAll(/<task>(.*?)(<\/task>|$)/gs)]
    .map(([, content = '', end]) => (end ? content.trim() : ''))
    .filter(Boolean);
  const lastOpen = text.lastIndexOf(OPEN);
  const rest = lastOpen > text.lastIndexOf(CLOSE) ? text.slice(lastOpen + OPEN.length).trim() : '';
  if (rest) return { tasks: [...tasks, rest], isStreaming: true };
  if (tasks.length > 0 || !isDisplayablePlanText(text)) return { tasks, isStreaming: false };
  return { tasks: [text.trim()], isStreaming: true };
}

/** The backend sometimes sends its own records, printed as text. */
function isDisplayablePlanText(text: string): boolean {
  const trimmed = text.trim();
  if (!trimmed || trimmed.startsWith('msgs=[') || /\b[A-Z]\w*Message\(/.test(trimmed)) return false;
  return (trimmed.match(/\b[a-z]+(?:_[a-z\d]+)+=/g) ?? []).length < 2;
}

/**
 * The next word, including the whitespace around it. Trailing whitespace is returned one character
 * at a time.
 */
export function nextWordChunk(text: string, position: number): string {
  const rest = text.slice(position);
  return /^\s*\S+\s*/.exec(rest)?.[0] ?? rest.slice(0, 1);
}
