/*
 * Turns integrations and the user's own servers into one SelectedTool shape, and edits lists of
 * them without changing the list passed in. Both list edits rest on the same comparison, so a tool
 * that counts as present is also the one that gets removed.
 */
import type { UserConnector } from '#api/cloud.ts';
import type { BuiltInConnector } from '#page/connectors/index.ts';
import type { SelectedTool } from '#page/foundation/account/workers.ts';

/** The backend's own name for it, whatever the catalogue says. */
const NOTION_TOOLKIT = 'notion_mcp_toolkit';

export function integrationTool({ key, name, desc, toolkit }: BuiltInConnector): SelectedTool {
  return {
    id: 0,
    key,
    name,
    description: desc,
    toolkit: name === 'Notion' ? NOTION_TOOLKIT : toolkit,
    isLocal: true,
  };
}

export function serverTool({ id, mcp_name, mcp_key, mcp_desc }: UserConnector): SelectedTool {
  return {
    id,
    key: mcp_key || String(id),
    name: mcp_name || mcp_key,
    description: mcp_desc ?? '',
    mcp_name,
    isLocal: false,
  };
}

/** Integrations are known by their key, servers by their number. */
function isSameTool(one: SelectedTool, other: SelectedTool): boolean {
  // Has to come first: integrationTool gives every integration the id 0, so ids mean nothing
  // across the two kinds.
  if (one.isLocal !== other.isLocal) return false;
  return one.isLocal ? one.key === other.key : one.id === other.id;
}

export function hasTool(tools: readonly SelectedTool[], tool: SelectedTool): boolean {
  return tools.some((one) => isSameTool(one, tool));
}

export function withTool(tools: SelectedTool[], tool: SelectedTool): SelectedTool[] {
  return hasTool(tools, tool) ? tools : [...tools, tool];
}

export function withoutTool(tools: SelectedTool[], tool: SelectedTool): SelectedTool[] {
  return tools.filter((one) => !isSameTool(one, tool));
}

/**
 * Empty strings fall through as well, so a tool with nothing but the id 5 reads "tool_5".
 */
export function displayName({ name, mcp_name, key, id }: SelectedTool): string {
  return name || mcp_name || key || `tool_${id}`;
}
