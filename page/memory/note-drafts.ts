import { createStore } from 'zustand/vanilla';

interface Drafts {
  newNote: string;
  /** The texts of the notes that are being edited, by their ids. */
  edits: Readonly<Record<string, string>>;
}

/** What the user has typed but not saved yet. It survives looking at something else. */
export function createNoteDrafts() {
  const store = createStore<Drafts>(() => ({ newNote: '', edits: {} }));
  const { getState, setState } = store;

  function endEdit(id: string): void {
    setState(({ edits: { [id]: _, ...edits } }) => ({ edits }));
  }
  return {
    store,
    setNewNote: (newNote: string) => setState({ newNote }),
    edit: (id: string, text: string) =>
      setState(({ edits }) => ({ edits: { ...edits, [id]: text } })),
    endEdit,

    // Both keep what was typed while the note was being saved.
    forgetNewNote(saved: string): void {
      if (getState().newNote.trim() === saved) setState({ newNote: '' });
    },
    forgetEdit(id: string, saved: string): void {
      if (getState().edits[id] === saved) endEdit(id);
    },
  };
}
