/*
 * Wraps settings rows in a labelled section whose id also fills a data attribute, with a scroll
 * margin that keeps space above it when scrolled to.
 */
import type { ReactNode } from 'react';
import { SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';

interface ProfileSectionProps {
  /** One of the page's sections, to which the navigation leads. */
  id: string;
  label: string;
  children: ReactNode;
}

export function ProfileSection({ id, label, children }: ProfileSectionProps) {
  return (
    <section
      id={id}
      data-workspace-settings-section={id}
      aria-label={label}
      className="scroll-mt-16"
    >
      <SettingsRowGroup>{children}</SettingsRowGroup>
    </section>
  );
}
