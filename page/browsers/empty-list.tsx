import type { LucideIcon } from 'lucide-react';

interface EmptyListProps {
  Icon: LucideIcon;
  title: string;
  hint: string;
}

export function EmptyList({ Icon, title, hint }: EmptyListProps) {
  return (
    <div className="flex flex-col items-center gap-xs py-8 text-center">
      <Icon aria-hidden className="mb-ds-8 size-8 text-ds-ink-muted-default opacity-50" />
      <p className="font-semibold text-ds-ink-default-default text-ds-text-base">{title}</p>
      <p className="text-ds-ink-muted-default text-ds-text-base">{hint}</p>
    </div>
  );
}
