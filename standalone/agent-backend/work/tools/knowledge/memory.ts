import { say } from '../../../../texts/index.ts';
import { plainText } from '../../../memory/notes.ts';
import type { MemoryPlace, TaskMemory } from '../../../memory/task-memory.ts';
import type { UserWords } from '../../said/user-words.ts';
import { hasWords } from '../../said/whole-words.ts';
import { placeForNotes } from '../definitions.ts';
import { createTool, type Tool } from '../tool.ts';

const KIT = 'Memory Toolkit';
const NOT_KEPT =
  "Not kept. Automations only keep notes in the user's own words, because no user is there to approve others.";
/** Apostrophes are no quotation marks. */
const MAYBE_QUOTING = /[\r\n\u2028\u2029`]|(?!(?<=[\p{L}\p{N}])['’])\p{Quotation_Mark}/u;
const BETWEEN_CLAUSES =
  /[,.;:!?،؛؟，。；：！？、]|\s(?:and|but|und|aber|et|mais|y|pero|e|ma|и|но)\s/iu;
/** Words beside one of these can mean something else alone. */
const CHANGES_MEANING =
  /(?<!\p{L})(?:not?|never|without|unless|if|whether|ob|falls|wenn|si|если|ли|إذا|هل|cannot|nicht|kein\p{L}*|nie|niemals|ohne|ne|pas|jamais|sans|nunca|sin|non|mai|senza|не|нет|никогда|без|لا|لم|لن|ليس|بدون)(?!\p{L})|n't|[不没沒别別勿无無]|如果|是否|もし|かどうか|만약|ない|ません|않|안 |말고/iu;

const IS_QUESTION = /^\s*[?؟？]/;
const IN_QUESTION = /^[^.!。！]*[?؟？]/;
/** "Can you remember that I like tea?" isn't really a question. */
const ASKS_TO_REMEMBER =
  /remember|keep in mind|\bmerke?\b|recuerda|recordar|retien|retenir|ricorda|запомни|覚え|기억|记住|記住|تذك/i;
/** What others have written may follow, as in "Translate this: …". */
const ANNOUNCES = /[:：](?=\s)|：/;

interface NoteWriter {
  agent: string;
  user: UserWords;
  isAutomation: boolean;
}

/** Leaves out the tools that have no notes to find or no place for new ones. */
export function memoryTools(
  memory: TaskMemory,
  { agent, user, isAutomation }: NoteWriter,
): Record<string, Tool> {
  const places = memory.openPlaces;
  return {
    ...(places.length > 0 && {
      remember: createTool(
        'remember',
        {
          label: ({ content }) => ({ kit: KIT, method: 'remember', input: content }),
          // All future agents are told the note, so it must not be a file or a page that wants it.
          async approval({ content, place }) {
            if (memory.has(place, content) || isInOwnWords(content, user)) return null;
            if (isAutomation) throw new Error(NOT_KEPT);
            return {
              kind: 'keep',
              title: say('Add a note'),
              question: questionAbout(place),
              details: content,
              target: KIT,
              key: `remember ${place} ${content}`,
            };
          },
          async use({ content, kind, place }, { isConfirmed = false }) {
            memory.add(place, { content, kind }, { agent, isConfirmed });
            return 'Kept. The user sees it among the notes and can change it.';
          },
        },
        { place: placeForNotes(places) },
      ),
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

function questionAbout(place: MemoryPlace): string {
  if (place === 'personal') return say('Keep this note for all your future tasks?');
  if (place === 'space') return say('Keep this note for future tasks in this Space?');
  return say('Keep this note for this session?');
}

/**
 * Messages of several lines, or with quotations, may hold what somebody else has written. Passwords are
 * only kept if the user agrees.
 */
function isInOwnWords(note: string, user: UserWords): boolean {
  if (user.secretsIn(note).length > 0) return false;
  const asSaid = (text: string) => plainText(text).replaceAll('’', "'");
  const said = asSaid(note).replace(/[.!。]+$/, '');
  return user.messages.some(
    ({ text: message }) =>
      !MAYBE_QUOTING.test(message.trim()) &&
      hasWords(asSaid(message), said) &&
      !meansSomethingElse(said, asSaid(message)),
  );
}

/**
 * "Never send letters" doesn't say "send letters", nor do "Is it true that I send letters?", "Send letters to Ann" and
 * "Translate this: send letters".
 */
function meansSomethingElse(words: string, message: string): boolean {
  const others = message.split(words);
  return others.slice(1).some((after, index) => {
    const start = others.slice(0, index + 1).join(words);
    const before = start.split(BETWEEN_CLAUSES).at(-1) ?? '';
    const [clause = ''] = after.split(BETWEEN_CLAUSES);
    // "I like tea, where is some?" does say "I like tea".
    const isAsked = before.trim() ? IN_QUESTION.test(after) : IS_QUESTION.test(after);
    return (
      /[\p{L}\p{N}]/u.test(clause) ||
      CHANGES_MEANING.test(before) ||
      (isAsked && !ASKS_TO_REMEMBER.test(before)) ||
      (ANNOUNCES.test(start) && !ASKS_TO_REMEMBER.test(start))
    );
  });
}
