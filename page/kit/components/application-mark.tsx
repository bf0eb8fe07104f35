/** The application's logo in the theme's colours. */
export function ApplicationMark({ className }: { className?: string }) {
  // The tile and the ring take their colours from theme classes and so change with the theme; the
  // short stroke keeps its fixed green.
  return (
    <svg viewBox="0 0 64 64" role="img" aria-label="Quelix" className={className} fill="none">
      <rect width="64" height="64" rx="15" className="fill-ds-ink-default-default" />
      <circle cx="31" cy="31" r="15" strokeWidth="6" className="stroke-ds-neutral-subtle-default" />
      <path d="M37 37l10 10" strokeWidth="6" strokeLinecap="round" stroke="#4cc38a" />
    </svg>
  );
}
