import { type ReactNode, useEffect, useRef, useState } from 'react';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
} from '#page/kit/components/accordion.tsx';

/** For what most users don't need. */
export function FoldedSection({ title, children }: { title: string; children: ReactNode }) {
  const element = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState('');

  // At the end of a dialog, nobody would see that it has opened.
  useEffect(() => {
    const section = element.current;
    if (!open || !section) return;
    const opening = section.getAnimations({ subtree: true }).map(({ finished }) => finished);
    void Promise.allSettled(opening).then(() => section.scrollIntoView({ block: 'nearest' }));
  }, [open]);

  return (
    <Accordion ref={element} value={open} onValueChange={setOpen}>
      <AccordionItem value="section">
        <AccordionTrigger>{title}</AccordionTrigger>
        <AccordionContent>{children}</AccordionContent>
      </AccordionItem>
    </Accordion>
  );
}
