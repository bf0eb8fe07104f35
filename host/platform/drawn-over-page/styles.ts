/** Deliberately neutral: it has to suit every theme of the page, and the system's own windows. */
export const css = `
:host {
  all: initial !important;
  position: fixed !important;
  color-scheme: var(--scheme) !important;
  font: 13px/1.4 system-ui, sans-serif !important;
  -webkit-font-smoothing: antialiased;
  --surface: light-dark(#fff, #2b2a29);
  --side: light-dark(#f6f5f4, #242322);
  --field: light-dark(#fff, #1f1e1d);
  --text: light-dark(#1d1d1d, #f1eeec);
  --quiet: light-dark(#6a6765, #a9a5a2);
  --line: light-dark(#0000001a, #ffffff1f);
  --hover: light-dark(#0000000f, #ffffff14);
  --chosen: light-dark(#0000001c, #ffffff26);
  --accent: light-dark(#1d1d1d, #f1eeec);
  --on-accent: light-dark(#fff, #1d1d1d);
  --focus: light-dark(#2f6fdb, #7fb0ff);
  --error: light-dark(#c22525, #ff8f87);
  --shadow: 0 0 0 1px var(--line), 0 12px 40px #0000003d, 0 2px 8px #0000001f;
}
* { box-sizing: border-box; margin: 0; user-select: none; cursor: default; }
button, input { font: inherit; color: inherit; }
button:focus-visible { outline: 2px solid var(--focus); outline-offset: 1px; }
svg { width: 16px; height: 16px; flex: none; fill: none; stroke: currentColor; stroke-width: 1.25;
  stroke-linecap: round; stroke-linejoin: round; color: var(--quiet); }
svg.folder { fill: var(--hover); }

dialog { margin: auto; padding: 0; border: 0; border-radius: 12px; overflow: hidden;
  background: var(--surface); color: var(--text); box-shadow: var(--shadow); outline: none; }
dialog::backdrop { background: light-dark(#0000002e, #00000066); }
h1 { font-size: 14px; font-weight: 600; }
button { height: 30px; padding: 0 14px; border: 0; border-radius: 7px; background: var(--hover);
  white-space: nowrap; }
button:hover { background: var(--chosen); }
button:disabled { opacity: .4; background: none; }
button.default { background: var(--accent); color: var(--on-accent); font-weight: 500; }
button.default:hover { opacity: .88; }
input { height: 30px; min-width: 0; padding: 0 9px; border: 0; border-radius: 7px; outline: none;
  background: var(--field); box-shadow: inset 0 0 0 1px var(--line); user-select: text; cursor: text; }
input:focus { box-shadow: inset 0 0 0 2px var(--focus); }
.actions { display: flex; flex-wrap: wrap; justify-content: end; gap: 8px; }

.question { width: min(420px, 100vw - 32px); max-height: calc(100vh - 32px); overflow: auto; }
.question form { display: grid; gap: 6px; padding: 20px; }
.question h1 { margin-bottom: 4px; }
.question p { white-space: pre-wrap; overflow-wrap: anywhere; }
.detail { color: var(--quiet); }
.question .actions { margin-top: 14px; }

.folders { width: min(720px, 100vw - 32px); height: min(500px, 100vh - 32px); }
.folders form { display: grid; grid-template-rows: auto auto 1fr auto auto auto; height: 100%; }
.folders h1 { padding: 14px 16px 0; }
.path { display: flex; gap: 6px; padding: 10px 16px 12px; }
.path input { flex: 1; }
.path button { width: 30px; padding: 7px; background: none; }
.path svg { display: block; color: inherit; }
.browse { display: grid; grid-template-columns: 168px 1fr; min-height: 0;
  border-block: 1px solid var(--line); }
nav { padding: 8px; overflow: auto; background: var(--side); border-inline-end: 1px solid var(--line); }
nav button { display: block; width: 100%; padding: 0 10px; background: none; text-align: start;
  overflow: hidden; text-overflow: ellipsis; }
nav button:hover { background: var(--hover); }
nav [aria-current] { background: var(--chosen); font-weight: 500; }
.list { position: relative; padding: 8px; overflow: auto; outline: none; }
[role=option], .naming { display: flex; align-items: center; gap: 8px; height: 28px; padding: 0 10px;
  border-radius: 6px; content-visibility: auto; }
[role=option] span { unicode-bidi: plaintext; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
[role=option]:hover { background: var(--hover); }
[role=option][aria-selected=true] { background: var(--chosen); }
.list:focus-visible [aria-selected=true] { box-shadow: inset 0 0 0 2px var(--focus); }
.naming input { flex: 1; height: 24px; }
.empty { display: grid; place-content: center; height: 100%; color: var(--quiet); }
.message { padding: 8px 16px 0; color: var(--error); overflow-wrap: anywhere; }
.message:empty { display: none; }
.name { display: flex; align-items: center; gap: 12px; min-height: 30px; margin: 12px 16px 0; }
.name span, .name label { color: var(--quiet); }
.name input { flex: 1; }
.path input, .name input, output { direction: ltr; text-align: -webkit-match-parent; }
output { flex: 1; min-width: 0; overflow-wrap: anywhere; display: -webkit-box; overflow: hidden;
  -webkit-box-orient: vertical; -webkit-line-clamp: 3; }
.folders .actions { padding: 12px 16px 14px; }
.folders .actions :first-child:nth-last-child(3) { margin-inline-end: auto; }

.menus { position: fixed; inset: 0; width: auto; height: auto; padding: 0; border: 0; overflow: hidden;
  background: none; color: var(--text); outline: none; }
.spoken { position: absolute; width: 1px; height: 1px; overflow: hidden; opacity: 0; }
.bar { display: flex; gap: 2px; padding: 3px 6px; background: var(--surface);
  box-shadow: 0 1px 0 var(--line), 0 4px 16px #0000001a; }
.bar [role=menuitem] { padding: 3px 10px; border-radius: 6px; }
.menu { position: absolute; max-width: calc(100vw - 8px); max-height: calc(100vh - 8px); padding: 5px;
  overflow: auto; border-radius: 9px; background: var(--surface); box-shadow: var(--shadow); }
.menu [role=menuitem] { display: flex; align-items: center; justify-content: space-between; gap: 32px;
  min-width: 180px; height: 27px; padding: 0 10px; border-radius: 5px; white-space: nowrap; }
.group:not(:first-child) { position: relative; margin-top: 11px; }
.group:not(:first-child)::before { content: ''; position: absolute; inset: -6px 5px auto;
  border-top: 1px solid var(--line); }
kbd { font: inherit; color: var(--quiet); direction: ltr; unicode-bidi: isolate; }
.active { background: var(--chosen); }
[aria-disabled=true] { opacity: .4; }

@media (prefers-reduced-motion: no-preference) {
  dialog, .menu { animation: appear .12s ease-out; }
  @keyframes appear { from { opacity: 0; scale: .98; } }
}
@media (forced-colors: active) {
  .active, [aria-selected=true] { outline: 2px solid Highlight; }
}
`;
