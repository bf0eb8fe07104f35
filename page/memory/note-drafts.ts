import { createStore } from 'zustand/vanilla';
import type { MemoryEntry } from '#api/memory.ts';

interface NoteEdit {
  text: string;
  /** The note as it was when the user began. Absent once they know that it has changed since. */
  begunFrom?: MemoryEntry;
}

interface Drafts {
  newNote: string;
  /** By the ids of the notes. */
  edits: Readonly<Record<string, NoteEdit>>;
}

/** What the user has typed but not saved yet. It survives looking at something else. */
export function createNoteDrafts() {
  const store = createStore<Drafts>(() => ({ newNote: '', edits: {} }));
  const { getState, setState } = store;

  function change(id: string, given: Partial<NoteEdit>): void {
    setState(({ edits }) => {
      const edit = edits[id];
      return edit ? { edits: { ...edits, [id]: { ...edit, ...given } } } : {};
    });
  }
  function endEdit(id: string): void {
    setState(({ edits: { [id]: _, ...edits } }) => ({ edits }));
  }
  return {
    store,
    setNewNote: (newNote: string) => setState({ newNote }),
    beginEdit: (note: MemoryEntry) =>
      setState(({ edits }) => ({
        edits: { ...edits, [note.memory_id]: { text: note.content, begunFrom: note } },
      })),
    typeEdit: (id: string, text: string) => change(id, { text }),
    endEdit,
    /** From now on, saving the edit replaces whatever the note says. */
    noticeConflict: (id: string) => change(id, { begunFrom: undefined }),
    /** The note whose text the edit replaces. Stars and the like don't matter to it. */
    replacedBy(note: MemoryEntry): MemoryEntry {
      const begunFrom = getState().edits[note.memory_id]?.begunFrom;
      return begunFrom && begunFrom.content !== note.content ? begunFrom : note;
    },

    // Both keep what was typed while the note was being saved.
    forgetNewNote(saved: string): void {
      if (getState().newNote.trim() === saved) setState({ newNote: '' });
    },
    forgetEdit(id: string, saved: string): void {
      const edit = getState().edits[id];
      if (edit?.text === saved) endEdit(id);
      else if (edit?.begunFrom) {
        change(id, { begunFrom: { ...edit.begunFrom, content: saved.trim() } });
      }
    },
  };
}
