import type { ReactNode } from 'react';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
} from '#page/kit/components/accordion.tsx';

/** For what most users don't need. */
export function FoldedSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Accordion>
      <AccordionItem value="section">
        <AccordionTrigger>{title}</AccordionTrigger>
        <AccordionContent>{children}</AccordionContent>
      </AccordionItem>
    </Accordion>
  );
}
