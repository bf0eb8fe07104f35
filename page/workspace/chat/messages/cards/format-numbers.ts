export function formatElapsed(milliseconds: number): string {
  if (!Number.isFinite(milliseconds) || milliseconds < 0) return '0s';
  const total = Math.floor(milliseconds / 1000);
  const seconds = total % 60;
  const minutes = Math.floor(total / 60) % 60;
  const hours = Math.floor(total / 3600);
  const pad = (part: number) => String(part).padStart(2, '0');
  if (hours > 0) return `${hours}h ${pad(minutes)}m ${pad(seconds)}s`;
  return minutes > 0 ? `${minutes}m ${pad(seconds)}s` : `${seconds}s`;
}

const UNITS = [
  ['K', 1e3],
  ['M', 1e6],
  ['B', 1e9],
  ['T', 1e12],
] as const;

export function formatCompactNumber(count: number): string {
  if (!Number.isFinite(count)) return '0';
  const size = Math.abs(count);
  // 999,999 is 1.0M, not 1000.0K.
  const unit = UNITS.findLast(([, one], index) => size >= (index > 0 ? one * 0.99995 : one));
  return unit ? `${(count / unit[1]).toFixed(1)}${unit[0]}` : String(Math.round(count));
}
