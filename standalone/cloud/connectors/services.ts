/*
 * Defines the services that are part of the program: how each is presented and connected, which
 * input it accepts and what agents can do with it. What check returns is stored as the values of a
 * connection, and that connection is handed to act whenever an agent calls an action. The notebook
 * and the notice board share one table and the functions write and read; they differ only in the
 * name of the book, made from the owner's id or from the board's hashed key. The webhook and the
 * clock store no notes.
 */
import { createHash } from 'node:crypto';
import { z } from 'zod';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { Translation } from '../../texts/translation.ts';

export interface Connected {
  /**
   * The id of the account that made the connection.
   */
  owner: number;
  /** The part of the user's input that is needed later. */
  values: Record<string, string>;
}

interface Action {
  /** In English. */
  name: keyof Translation;
  description: string;
  /**
   * The MCP server registers the tool with the shape of this object, so its fields are the
   * arguments that an agent can give.
   */
  input: z.ZodObject;
  /**
   * Decides both hints that agents get about a tool: true marks it as destructive, false as
   * read-only.
   */
  changesSomething: boolean;
  /**
   * The returned text is what the agent gets to read as the result.
   */
  act(input: Record<string, string>, connected: Connected): string | Promise<string>;
}

/** A service that agents can use once the user has connected it. */
export interface OfferedService {
  about: Pick<GatewayProvider, 'displayName' | 'description' | 'recommended' | 'auth'>;
  /** Returns the values to store. Throws an error that says what is wrong with them. */
  check?(values: Record<string, string>): Record<string, string>;
  actions: Record<string, Action>;
}

interface Note {
  id: number;
  /**
   * Says which notebook or board the note belongs to, in the form that notebookOf and boardOf
   * produce.
   */
  book: string;
  text: string;
  at: string;
}

const SHORTEST_BOARD_KEY = 8;
const SENDING_LIMIT_MS = 30_000;

/** These all work without an internet connection. */
export function offeredServices(records: Records): Record<string, OfferedService> {
  const notes = records.table<Note>('notes');
  const text = z.object({ text: z.string().min(1) });
  const nothing = z.object({});

  // The numbers run through all books together, so one book can have gaps: if a board takes number
  // 5, a notebook may go from 4 to 6.
  function write(book: string, written: string): string {
    const id = records.nextId('notes');
    notes.put(id, { id, book, text: written, at: new Date().toISOString() });
    return `Written as number ${id}.`;
  }
  // Gives one line per note, beginning with the number that remove expects. A book without notes
  // would give an empty text, so a sentence takes its place.
  function read(book: string): string {
    const found = notes.all().filter((note) => note.book === book);
    return found.map(({ id, text, at }) => `${id}. (${at}) ${text}`).join('\n') || 'It is empty.';
  }
  function remove(book: string, id: string): string {
    // A number from another book gets the same answer as one that doesn't exist, so an agent can
    // neither remove such a note nor learn that it is there.
    if (notes.get(id)?.book !== book) throw new Error(`There is no number ${id}.`);
    notes.remove(id);
    return `Number ${id} is gone.`;
  }
  // The words "notebook" and "board" in front keep the two kinds of book apart within the shared
  // table.
  const notebookOf = ({ owner }: Connected) => `notebook ${owner}`;
  const boardOf = ({ values }: Connected) => `board ${values.board}`;

  return {
    notebook: {
      // A getter, so that the texts are looked up each time the service is described, not once
      // when the services are created.
      get about() {
        return {
          displayName: say('Notebook'),
          description: say('Notes that your agents keep for you from one task to the next.'),
          recommended: true,
          auth: [{ type: 'oauth2', scopes: ['notes:read', 'notes:write'] }],
        };
      },
      actions: {
        add_note: {
          name: 'Add a note',
          description: "Write something into the user's notebook, to be found in later tasks.",
          input: text,
          changesSomething: true,
          act: ({ text: written = '' }, connected) => write(notebookOf(connected), written),
        },
        read_notes: {
          name: 'Read the notes',
          description: "Read the user's notebook, with a number for each note.",
          input: nothing,
          changesSomething: false,
          act: (_, connected) => read(notebookOf(connected)),
        },
        remove_note: {
          name: 'Remove a note',
          description: "Remove a note from the user's notebook by its number.",
          input: z.object({ number: z.coerce.string() }),
          changesSomething: true,
          // The schema turns a number such as 4 into the text "4", so the agent may send either.
          act: ({ number = '' }, connected) => remove(notebookOf(connected), number),
        },
      },
    },
    notice_board: {
      get about() {
        return {
          displayName: say('Notice board'),
          description: say(
            'Notices for everybody on this computer who knows the key of the board.',
          ),
          auth: [
            {
              type: 'api_key',
              label: say('Key of the board'),
              description: say(
                'Make one up, of at least {count} characters, or take the one that somebody gave you.',
                { count: SHORTEST_BOARD_KEY },
              ),
            },
          ],
        };
      },
      // The key is trimmed before it is measured and hashed. So " maple-tree " and "maple-tree"
      // lead to the same board, while eight spaces are refused as too short. Everyone who enters
      // the same key gets the same hash, and this is what makes the board shared.
      check({ apiKey = '' }) {
        const key = apiKey.trim();
        if (key.length < SHORTEST_BOARD_KEY) {
          throw new Refused(
            422,
            say('The key needs at least {count} characters', { count: SHORTEST_BOARD_KEY }),
          );
        }
        // The key itself isn't needed any more.
        return { board: createHash('sha256').update(key).digest('hex') };
      },
      actions: {
        post_notice: {
          name: 'Post a notice',
          description: 'Put a notice on the board, for others to read.',
          input: text,
          changesSomething: true,
          act: ({ text: written = '' }, connected) => write(boardOf(connected), written),
        },
        read_notices: {
          name: 'Read the notices',
          description: 'Read the board, with a number for each notice.',
          input: nothing,
          changesSomething: false,
          act: (_, connected) => read(boardOf(connected)),
        },
      },
    },
    webhook: {
      get about() {
        return {
          displayName: say('Webhook'),
          description: say(
            'Sends messages to an address of yours, such as that of a home automation.',
          ),
          auth: [
            {
              type: 'custom_credential',
              fields: [
                {
                  key: 'address',
                  label: say('Address'),
                  required: true,
                  placeholder: 'http://192.168.0.10:8123/api/webhook/quelix',
                  description: say('Gets {"text": "…"} by POST.'),
                },
                {
                  key: 'token',
                  label: say('Token'),
                  secret: true,
                  description: say('Sent as a bearer token.'),
                },
              ],
            },
          ],
        };
      },
      check({ address = '', token = '' }) {
        const url = address.trim();
        if (!URL.canParse(url) || !/^https?:/i.test(url)) {
          throw new Refused(422, say('The address must begin with http:// or https://'));
        }
        return { address: url, token: token.trim() };
      },
      actions: {
        send_message: {
          name: 'Send a message',
          description: "Send a text to the user's webhook.",
          input: text,
          changesSomething: true,
          // With an empty token, the spread adds nothing and no Authorization header is sent. If
          // there is no answer within 30 seconds, the signal aborts the request and fetch rejects,
          // so the action fails instead of hanging.
          async act({ text: sent }, { values: { address = '', token } }) {
            const response = await fetch(address, {
              method: 'POST',
              headers: {
                'Content-Type': 'application/json',
                ...(token && { Authorization: `Bearer ${token}` }),
              },
              body: JSON.stringify({ text: sent }),
              signal: AbortSignal.timeout(SENDING_LIMIT_MS),
            });
            // fetch also resolves for answers such as 404 or 500, so without this line they would
            // be reported as sent.
            if (!response.ok) throw new Error(`The webhook answered with HTTP ${response.status}.`);
            return 'Sent.';
          },
        },
      },
    },
    world_clock: {
      get about() {
        return {
          displayName: say('World clock'),
          description: say('Tells the date and the time anywhere in the world.'),
          auth: [{ type: 'no_auth' }],
        };
      },
      actions: {
        current_time: {
          name: 'Tell the time',
          description: 'Get the present date and time in a time zone.',
          input: z.object({ time_zone: z.string().describe('Such as Europe/Lisbon') }),
          changesSomething: false,
          // Without an argument, format takes the present moment. Intl throws a RangeError for a
          // time zone that it doesn't know.
          act: ({ time_zone }) =>
            new Intl.DateTimeFormat('en-GB', {
              dateStyle: 'full',
              timeStyle: 'long',
              timeZone: time_zone,
            }).format(),
        },
      },
    },
  };
}
