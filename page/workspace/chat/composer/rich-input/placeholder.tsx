import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';

const PLACEHOLDER_ROTATION_MS = 30_000;
const EXAMPLES = [
  'chat.rich-input-rotate-1',
  'chat.rich-input-rotate-2',
  'chat.rich-input-rotate-3',
] as const;

interface Hints {
  placeholder?: string;
  isShown: boolean;
}

/** The field's accessible name, and the hint to show while it is empty. */
export function usePlaceholder({ placeholder, isShown }: Hints) {
  const { t } = useTranslation();
  const texts = placeholder ? [placeholder] : EXAMPLES.map((key) => t(key));
  const list = texts.join('\n');
  const [turn, setTurn] = useState({ list, index: 0 });
  const index = turn.list === list ? turn.index : 0;

  const isRotating = isShown && texts.length > 1;
  useEffect(() => {
    if (!isRotating) return;
    const count = list.split('\n').length;
    const timer = setInterval(
      () => setTurn((last) => ({ list, index: last.list === list ? (last.index + 1) % count : 1 })),
      PLACEHOLDER_ROTATION_MS,
    );
    return () => clearInterval(timer);
  }, [isRotating, list]);

  return { name: texts[0], text: isShown ? texts[index] : undefined };
}

export function Placeholder({ text }: { text: string | undefined }) {
  if (!text) return null;
  return (
    <div
      key={text}
      aria-hidden
      className="pointer-events-none absolute inset-x-0 top-0 truncate text-ds-ink-muted-default text-ds-text-body-large transition-[opacity,translate] duration-180 ease-[cubic-bezier(0.32,0.72,0,1)] motion-reduce:duration-120 starting:opacity-0 motion-safe:starting:-translate-y-1"
    >
      {text}
    </div>
  );
}
