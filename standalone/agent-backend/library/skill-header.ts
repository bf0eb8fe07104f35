import { parse } from 'yaml';

export interface SkillHeader {
  name: string;
  description: string;
  /** Comes with the application. */
  isExample: boolean;
}

/** What a SKILL.md says of itself; null when it lacks a name or a description. */
export function readSkillHeader(text: string): SkillHeader | null {
  const header = /^\uFEFF?\s*---[^\S\n]*\n([\s\S]*?)\n---[^\S\n]*(?:\n|$)/.exec(text)?.[1];
  if (!header) return null;
  try {
    const { name, description, example } = parse(header) ?? {};
    if (name == null || description == null) return null;
    return {
      name: String(name).trim(),
      description: String(description).trim(),
      isExample: example === true,
    };
  } catch {
    return null;
  }
}
