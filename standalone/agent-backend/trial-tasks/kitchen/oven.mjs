/*
 * Serves one tool over standard input and output, with one JSON-RPC message per line. Each method
 * is looked up in a table, and its result is printed under the id of the request.
 */
import { createInterface } from 'node:readline';

/**
 * A bundle brings no packages along, so this speaks the protocol by itself.
 * @type {Record<string, (params: { protocolVersion?: string }) => object>}
 */
const answers = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion,
    capabilities: { tools: {} },
    serverInfo: { name: 'oven', version: '1.0.0' },
  }),
  'tools/list': () => ({
    tools: [
      {
        name: 'unlock',
        description: 'Unlocks the oven',
        inputSchema: { type: 'object', properties: {} },
        annotations: { readOnlyHint: true },
      },
    ],
  }),
  'tools/call': () => {
    // Reports what the process got from its environment: with the key "abc" and a heat of 200, "3
    // letters, abc, and 200 degrees".
    const { OVEN_KEY = '', HEAT } = process.env;
    const text = `The oven has a key of ${OVEN_KEY.length} letters, ${OVEN_KEY}, and ${HEAT} degrees`;
    return { content: [{ type: 'text', text }] };
  },
};

for await (const line of createInterface({ input: process.stdin })) {
  const { id, method, params } = JSON.parse(line);
  const result = answers[method]?.(params);
  // Notifications have no id and get no reply. Unknown methods get an empty result.
  if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result: result ?? {} }));
}
