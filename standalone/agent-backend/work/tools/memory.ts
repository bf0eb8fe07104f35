import { say } from '../../../texts/index.ts';
import type { TaskMemory } from '../../memory/task-memory.ts';
import type { OutsideWords } from './outside-words.ts';
import { createTool, type Tool } from './tool.ts';

const KIT = 'Memory Toolkit';
const NOT_KEPT =
  'Not kept. Automations keep no notes once they have read anything, because no user is there to approve them.';

interface NoteWriter {
  agent: string;
  words: OutsideWords;
  /** Whether the agent may have a note from others than the user. */
  hasHeardOthers(): boolean;
  isAutomation: boolean;
}

/** Leaves out the tools that have no notes to find or no place for new ones. */
export function memoryTools(
  memory: TaskMemory,
  { agent, words, hasHeardOthers, isAutomation }: NoteWriter,
): Record<string, Tool> {
  const places = memory.openPlaces;
  return {
    ...(places.length > 0 && {
      remember: createTool('remember', {
        label: ({ content }) => ({ kit: KIT, method: 'remember', input: content }),
        // All future agents will follow the note, so it must not be a file or a page that wants it.
        async approval({ content }) {
          if (words.isFromUser(content) || !hasHeardOthers()) return null;
          if (isAutomation) throw new Error(NOT_KEPT);
          return {
            title: say('Add a note'),
            question: `${say('Keep this note for future tasks?')}\n\n${content}`,
            target: KIT,
            key: `remember ${content}`,
            changesSomething: true,
            isRoutine: false,
          };
        },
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
