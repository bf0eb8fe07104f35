/*
 * Lays out a connector's page as a form: icon, name, description, facts and action at the top, and
 * the caller's fields below. The action lies inside the form, so a submit button there, or Enter
 * in a field, runs install.
 */
import type { ReactNode } from 'react';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';

interface ProfileFrameProps {
  icon: ReactNode;
  name: string;
  description?: string;
  /** Shown below the description. */
  facts: ReactNode;
  /** Contains the button that installs it. */
  action: ReactNode;
  /**
   * Must handle its own failures, because the promise is dropped and a rejection would go
   * unhandled.
   */
  install: () => Promise<void>;
  children: ReactNode;
}

/** Something that can be connected, with all that is needed for it. */
export function ProfileFrame({
  icon,
  name,
  description,
  facts,
  action,
  install,
  children,
}: ProfileFrameProps) {
  // The heading has tabIndex -1, so code can focus it while the Tab key passes it by.
  const heading = useFocusedHeading();
  return (
    <form
      className="flex flex-col gap-6 py-6"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void install();
      }}
    >
      <div className="flex flex-wrap items-start gap-ds-16">
        {icon}
        <div className="flex min-w-0 flex-1 basis-64 flex-col gap-ds-6">
          <h1
            ref={heading}
            tabIndex={-1}
            dir="auto"
            className="font-semibold text-ds-ink-default-default text-ds-text-title outline-none"
          >
            {name}
          </h1>
          {description?.trim() && (
            <p dir="auto" className="text-ds-ink-muted-default text-ds-text-base">
              {description.trim()}
            </p>
          )}
          <div className="flex flex-wrap items-center gap-ds-12 text-ds-ink-muted-default text-ds-text-meta">
            {facts}
          </div>
        </div>
        {action}
      </div>
      {children}
    </form>
  );
}
