/** As long as it takes to see that something has gone. */
const REACTION_MS = 500;

/** Call this when something that can be clicked disappears. A late click on it then hits nothing else. */
export function catchLateClicks(gone: HTMLElement): void {
  const { left, top, width, height } = gone.getBoundingClientRect();
  const shield = document.createElement('div');
  const place = { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` };
  Object.assign(shield.style, { ...place, position: 'fixed', zIndex: gone.style.zIndex });
  document.body.append(shield);
  setTimeout(() => shield.remove(), REACTION_MS);
}
