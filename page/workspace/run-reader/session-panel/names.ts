/** Makes the spellings of one tool's or agent's name alike: "Slack Toolkit", "slack_toolkit". */
export function normalizeToolkitName(text: string | undefined): string {
  return (text ?? '')
    .trim()
    .toLowerCase()
    .replace(/\stoolkit$/, '')
    .replace(/[\s_-]+/g, '');
}

/** Also drops words that only mean "connector". */
export function toConnectorKey(text: string | undefined): string {
  const key = normalizeToolkitName(text);
  if (key === CONNECTOR_GATEWAY) return '';
  return key
    .replace(/toolkit$/, '')
    .replace(/mcp$/, '')
    .replace(/connector$/, '');
}

/** The toolkit through which agents use all connected services. */
export const CONNECTOR_GATEWAY = 'connectorgateway';
