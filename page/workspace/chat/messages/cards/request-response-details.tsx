import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { VerbatimText } from './verbatim-text.tsx';

interface Props {
  input?: string;
  output?: string;
  inputLabel?: string;
  outputLabel?: string;
  children?: ReactNode;
}

/** What a tool was given and what it returned. */
export function RequestResponseDetails({
  input,
  output,
  inputLabel,
  outputLabel,
  children,
}: Props) {
  const { t } = useTranslation();
  const sections = [
    { part: 'input', label: inputLabel ?? t('chat.request'), text: input },
    { part: 'output', label: outputLabel ?? t('chat.response'), text: output },
  ];
  return (
    <div className="flex w-full flex-col gap-1.5 empty:hidden">
      {sections.map(
        ({ part, label, text }) =>
          text && (
            <section
              key={part}
              data-tool-part={part}
              className="rounded-field bg-ds-neutral-default-default/60 px-3 py-2"
            >
              <h5 className="mb-1 text-[10px] text-ds-ink-subtle-default uppercase tracking-wider">
                {label}
              </h5>
              <div className="max-h-[300px] overflow-y-auto">
                <VerbatimText text={text} />
              </div>
            </section>
          ),
      )}
      {children}
    </div>
  );
}
