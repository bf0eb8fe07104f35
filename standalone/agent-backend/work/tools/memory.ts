import type { TaskMemory } from '../../memory/task-memory.ts';
import { createTool, type Tool } from './tool.ts';

const KIT = 'Memory Toolkit';

/** Leaves out the tools that have no notes to find or no place for new ones. */
export function memoryTools(memory: TaskMemory, agent: string): Record<string, Tool> {
  const places = memory.openPlaces;
  return {
    ...(places.length > 0 && {
      remember: createTool('remember', {
        label: ({ content }) => ({ kit: KIT, method: 'remember', input: content }),
        async use({ content, kind, place }) {
          memory.add(place, content, kind, agent);
          return 'Kept. The user sees it among the notes and can change it.';
        },
      }),
    }),
    ...(memory.brief().hasMore && {
      search_notes: createTool('search_notes', {
        label: ({ words }) => ({ kit: KIT, method: 'search notes', input: words }),
        async use({ words }) {
          return memory.search(words).join('\n') || 'No note has any of these words.';
        },
        canBeginAgain: true,
      }),
    }),
  };
}
