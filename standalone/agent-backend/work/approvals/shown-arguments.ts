import { showOnOneLine } from '#api/hidden-characters.ts';
import { isRecord } from '#api/json.ts';

/**
 * Shows the user what a tool is called with. Texts of several lines have real line breaks, and are indented more than
 * anything around them, so that nothing in them can look like the next argument.
 */
export function showArguments(value: unknown, indent = ''): string {
  const inner = `${indent}  `;
  if (typeof value === 'string' && value.includes('\n')) {
    const lines = value.split(/\r?\n/).map((line) => (line ? inner + showLine(line) : ''));
    return `"\n${lines.join('\n')}\n${indent}"`;
  }
  if (Array.isArray(value) && value.length > 0) {
    const parts = value.map((part) => inner + showArguments(part, inner));
    return `[\n${parts.join(',\n')}\n${indent}]`;
  }
  if (isRecord(value) && Object.keys(value).length > 0) {
    const parts = Object.entries(value).map(
      ([name, part]) => `${inner}${JSON.stringify(name)}: ${showArguments(part, inner)}`,
    );
    return `{\n${parts.join(',\n')}\n${indent}}`;
  }
  return showOnOneLine(JSON.stringify(value) ?? '');
}

function showLine(line: string): string {
  return line.split('\t').map(showOnOneLine).join('\t');
}
