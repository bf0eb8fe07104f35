/*
 * Wraps the Radix accordion in the kit's styles and fixes it to single mode. The root keeps which
 * section is open, and the parts get this through Radix's context, so an item must be inside the
 * root, and a trigger and its content inside an item.
 */
import { ChevronDown } from 'lucide-react';
import { Accordion as AccordionPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { FOCUS_RING_CLASS, joinClassNames } from './class-names.ts';
import './surfaces.css';

/** At most one section is open; initially all are closed. */
export function Accordion(
  properties: Omit<ComponentProps<typeof AccordionPrimitive.Root>, 'type'> & {
    /**
     * Restated as plain strings, because Radix's own properties also allow the arrays of its
     * multiple mode.
     */
    value?: string;
    defaultValue?: string;
    onValueChange?: (value: string) => void;
  },
) {
  // Both settings follow the spread, so a caller can't override them. `collapsible` lets a press
  // on the open section close it.
  return <AccordionPrimitive.Root {...properties} type="single" collapsible />;
}

export function AccordionItem({
  className,
  ...attributes
}: ComponentProps<typeof AccordionPrimitive.Item>) {
  return (
    <AccordionPrimitive.Item
      {...attributes}
      className={joinClassNames('border-ds-hairline-default-default border-b', className)}
    />
  );
}

export function AccordionTrigger({
  className,
  children,
  ...attributes
}: ComponentProps<typeof AccordionPrimitive.Trigger>) {
  // Radix sets `data-state` on the trigger, and the chevron turns by reading it through the
  // `group/accordion` class.
  return (
    <AccordionPrimitive.Header className="flex">
      <AccordionPrimitive.Trigger
        {...attributes}
        className={joinClassNames(
          'group/accordion flex flex-1 cursor-pointer items-center justify-between gap-2 rounded-4 py-3 text-start font-medium text-ds-ink-default-default text-ds-text-base',
          FOCUS_RING_CLASS,
          className,
        )}
      >
        {children}
        <ChevronDown
          aria-hidden
          className="size-icon-md shrink-0 text-ds-ink-muted-default transition-transform duration-200 ease-kit-out group-data-[state=open]/accordion:rotate-180 motion-reduce:transition-none"
        />
      </AccordionPrimitive.Trigger>
    </AccordionPrimitive.Header>
  );
}

export function AccordionContent({
  className,
  children,
  ...attributes
}: ComponentProps<typeof AccordionPrimitive.Content>) {
  // The padding is on the inner box, because on the outer one it would keep the section from
  // shrinking to no height.
  return (
    <AccordionPrimitive.Content {...attributes} className="kit-accordion overflow-hidden">
      <div className={joinClassNames('pb-3 text-ds-text-base', className)}>{children}</div>
    </AccordionPrimitive.Content>
  );
}
