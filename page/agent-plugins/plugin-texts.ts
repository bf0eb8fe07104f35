/*
 * Picks the first non-empty of an author's name, email and URL.
 */
import type { PluginMetadata } from '#api/agent-plugins.ts';

export function pluginAuthorLabel(author: PluginMetadata['author']): string | undefined {
  return author?.name || author?.email || author?.url;
}
