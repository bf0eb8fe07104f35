import { randomBytes } from 'node:crypto';
import { escapeHtml } from '#api/escape-html.ts';

export interface Progress {
  title: string;
  tasks: { content: string; state: string }[];
}

/** Pages that show in the browser view what a run is doing. Only who knows the address finds one. */
export class ProgressPages {
  private readonly pages = new Map<string, () => Progress>();

  /** Returns the page's path, and how to take it away. */
  show(read: () => Progress): { path: string; remove(): void } {
    const id = randomBytes(24).toString('base64url');
    this.pages.set(id, read);
    return { path: `/progress/${id}`, remove: () => this.pages.delete(id) };
  }

  html(id: string): string | null {
    const progress = this.pages.get(id)?.();
    return progress ? render(progress) : null;
  }
}

function render({ title, tasks }: Progress): string {
  const rows = tasks.map(
    ({ content, state }) => `<li class="${state}"><span>${escapeHtml(content)}</span></li>`,
  );
  return `<!doctype html><html lang="en"><meta charset="utf-8">
<meta http-equiv="refresh" content="2"><title>${escapeHtml(title)}</title><style>
:root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
body { max-width: 40rem; margin: 12vh auto; padding: 0 2rem }
h1 { font-size: 1.5rem; font-weight: 600 }
ul { list-style: none; padding: 0 }
li { padding: .75rem 0; border-top: 1px solid color-mix(in srgb, currentColor 15%, transparent) }
li::before { content: "○"; margin-right: .75rem; opacity: .6 }
li.running::before { content: "◐" } li.done::before { content: "●" } li.failed::before { content: "✕" }
.waiting { opacity: .6 }
</style><h1>${escapeHtml(title)}</h1><ul>${rows.join('')}</ul></html>`;
}
