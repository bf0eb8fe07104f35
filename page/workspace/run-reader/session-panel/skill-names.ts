/** Long texts are cut, and say so at their end. */
const TRUNCATION = /\.\.\.\s*\(truncated[^)]*\)$/i;

/** Reads the names from the text of a call that loads skills: JSON, or an argument as in code. */
export function parseSkillNames(text: string): string[] {
  const [firstLine = ''] = text.split('\n', 1);
  for (const candidate of new Set([firstLine.trim(), text.trim()])) {
    const call = candidate.replace(TRUNCATION, '').trim();
    const names = call ? namesInJson(call) : [];
    if (names.length > 0) return names;
    const argument = call.replace(/^name\s*=\s*/i, '');
    const quoted = argument.startsWith('[')
      ? [...argument.matchAll(/(["'])(.*?)\1/g)]
      : [...argument.matchAll(/^(["'])(.*?)\1/g)];
    const found = quoted.map(([, , name = '']) => name.trim()).filter(Boolean);
    if (found.length > 0) return found;
  }
  return [];
}

function namesInJson(text: string): string[] {
  try {
    const { name } = Object(JSON.parse(text)) as { name?: unknown };
    const names = Array.isArray(name) ? name : [name];
    return names.flatMap((one) => (typeof one === 'string' && one.trim() ? [one.trim()] : []));
  } catch {
    return [];
  }
}
