import type { ReactNode } from 'react';

interface ReviewCardProps {
  title: ReactNode;
  description?: ReactNode;
  children?: ReactNode;
}

/** A part of something that the user looks through before agreeing to it. */
export function ReviewCard({ title, description, children }: ReviewCardProps) {
  return (
    <section className="flex flex-col gap-ds-8 rounded-card bg-ds-neutral-default-default p-ds-16 text-ds-ink-muted-default text-ds-text-base">
      <h3 className="font-semibold text-ds-ink-default-default">{title}</h3>
      {description && <div className="text-ds-text-meta">{description}</div>}
      {children}
    </section>
  );
}
