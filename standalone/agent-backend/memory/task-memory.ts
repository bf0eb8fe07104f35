import { randomUUID } from 'node:crypto';
import type { ChatRunRequest } from '#api/backend.ts';
import type { MemoryEntry, MemoryKind, MemoryScope } from '#api/memory.ts';
import { countTokens, type Notes, plainText, weightOf } from './notes.ts';

const MOST_FOUND = 50;

export const MEMORY_PLACES = ['personal', 'space', 'session'] as const;
export type MemoryPlace = (typeof MEMORY_PLACES)[number];

const TITLES: Record<MemoryPlace, string> = {
  personal: 'About the user',
  space: 'For this Space',
  session: 'For this session',
};

/** The notes that are relevant to one task. */
export class TaskMemory {
  /** How much each agent is told of each kind of notes. It can search for the rest. */
  mostTokens = 2000;
  private readonly places;

  constructor(
    private readonly notes: Notes,
    { user_id, space_id, project_id }: ChatRunRequest,
  ) {
    const scopes: [MemoryPlace, MemoryScope['scope_type'], string | number | undefined][] = [
      ['personal', 'user', user_id],
      ['space', 'space', space_id],
      ['session', 'project', project_id],
    ];
    this.places = new Map(
      scopes.flatMap(([place, scope_type, id]): [MemoryPlace, MemoryScope][] =>
        id === undefined || id === '' ? [] : [[place, { scope_type, scope_id: String(id) }]],
      ),
    );
  }

  /** Where agents may add notes. */
  get openPlaces(): MemoryPlace[] {
    return [...this.places].flatMap(([place, scope]) =>
      this.notes.state(scope, []).capture_enabled ? place : [],
    );
  }

  add(place: MemoryPlace, content: string, kind: MemoryKind, agent: string): void {
    const scope = this.places.get(place);
    if (!scope || !this.openPlaces.includes(place)) {
      throw new Error('The user has not allowed notes there.');
    }
    const isKnown = this.notes
      .list(scope)
      .some((note) => plainText(note.content) === plainText(content));
    if (isKnown) return;
    const origin = {
      created_by: agent,
      source_trust: 'model_inferred',
      confirmed_by_user: false,
    } as const;
    this.notes.add(scope, { content, kind, request_id: randomUUID() }, origin);
  }

  /** The notes that every agent is told. `hasMore` says whether there are others. */
  brief(): { text: string; hasMore: boolean } {
    let hasMore = false;
    const parts = this.inUse().flatMap(([place, all]) => {
      const told: string[] = [];
      let tokens = 0;
      for (const note of all.sort((a, b) => weightOf(b) - weightOf(a))) {
        const line = toLine(note);
        tokens += countTokens(line);
        if (tokens > this.mostTokens) {
          hasMore = true;
          break;
        }
        told.push(line);
      }
      return told.length > 0 ? [`${TITLES[place]}:`, ...told] : [];
    });
    return { text: parts.join('\n'), hasMore };
  }

  /** Returns the notes that contain most of these words. */
  search(words: string): string[] {
    const wanted = words.toLowerCase().split(/\s+/).filter(Boolean);
    return this.inUse()
      .flatMap(([, all]) => all)
      .map((note) => {
        const text = `${note.kind} ${note.content}`.toLowerCase();
        return { note, hits: wanted.filter((word) => text.includes(word)).length };
      })
      .filter(({ hits }) => hits > 0)
      .sort((a, b) => b.hits - a.hits)
      .slice(0, MOST_FOUND)
      .map(({ note }) => toLine(note));
  }

  private inUse(): [MemoryPlace, MemoryEntry[]][] {
    return [...this.places].flatMap(([place, scope]): [MemoryPlace, MemoryEntry[]][] =>
      this.notes.state(scope, []).use_enabled ? [[place, this.notes.list(scope)]] : [],
    );
  }
}

function toLine({ kind, content, confirmed_by_user }: MemoryEntry): string {
  return `- (${confirmed_by_user ? kind : `${kind}, unconfirmed`}) ${content.replace(/\s+/g, ' ')}`;
}
