/*
 * Serves a small address book to an agent over standard input and output, with one tool that
 * searches it.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { z } from 'zod';

const people = [
  { name: 'Tom Baker', phone: '030 5550142', birthday: '12 August' },
  { name: 'Tom Okoye', phone: '030 5550177', birthday: '3 April' },
];

const server = new McpServer({ name: 'address-book', version: '1.0.0' });
server.registerTool(
  'find.person',
  { description: 'Finds people by a part of their name', inputSchema: { name: z.string() } },
  ({ name }) => {
    // Capitals count here. Tom finds both people, so the caller has to choose by the birthday.
    const found = people.filter((person) => person.name.includes(name));
    return { content: [{ type: 'text', text: JSON.stringify(found) }] };
  },
);
// Comes after the tool is registered, so that it is there when the client asks for the list.
await server.connect(new StdioServerTransport());
