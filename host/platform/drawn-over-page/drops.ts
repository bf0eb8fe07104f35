import { afterPage } from './page-turn.ts';

/** Refuses files and links that the page doesn't take. Chromium would open them in a new window. */
export function refuseStrayDrops(): void {
  for (const type of ['dragover', 'drop'] as const) {
    afterPage(type, wouldOpen, (event) => {
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }
}

function wouldOpen({ dataTransfer, target }: DragEvent): boolean {
  const types = dataTransfer?.types ?? [];
  if (types.includes('Files')) return true;
  // A text field takes a link as text.
  const isEditable = target instanceof HTMLElement && target.matches(':read-write');
  return types.includes('text/uri-list') && !isEditable;
}
