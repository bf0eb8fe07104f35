/** As long as it takes to see that something has gone. */
const REACTION_MS = 500;

/** When an open menu goes with its row, catches the click that was meant for it, and not for what lay beneath. */
export function catchLateClicks(menu: HTMLElement): void {
  if (menu.dataset.state !== 'open') return;
  const { left, top, width, height } = menu.getBoundingClientRect();
  const shield = document.createElement('div');
  const place = { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` };
  Object.assign(shield.style, { ...place, position: 'fixed', zIndex: menu.style.zIndex });
  document.body.append(shield);
  setTimeout(() => shield.remove(), REACTION_MS);
}
