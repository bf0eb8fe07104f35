import type { PluginMetadata } from '#api/agent-plugins.ts';

/** Line breaks and characters that reverse the text direction could hide what a command does. */
export function escapeControlCharacters(text: string): string {
  return text.replace(
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for.
    /[\u0000-\u001f\u007f-\u009f\u202a-\u202e\u2066-\u2069]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

export function pluginAuthorLabel(author: PluginMetadata['author']): string | undefined {
  return author?.name || author?.email || author?.url;
}
