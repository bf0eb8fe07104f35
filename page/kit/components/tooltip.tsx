import { Slot, Tooltip as TooltipPrimitive } from 'radix-ui';
import { type ComponentProps, createContext, type ReactNode, useContext, useState } from 'react';
import { joinClassNames, mergeStyleVars } from './class-names.ts';
import { useStackingLevel } from './surfaces.ts';

/** How long the pointer rests on a trigger before its tooltip opens. */
const TOOLTIP_DEFAULT_DELAY_MS = 300;
const TOOLTIP_DELAYED_MS = 1000;
/** After a tooltip closed, the next one opens at once within this time. */
const TOOLTIP_SKIP_DELAY_MS = 300;

const TOOLTIP_STYLE_VARS = {
  '--border-secondary': 'var(--ds-hairline-default-default)',
  '--text-primary': 'var(--ds-ink-default-default)',
} as const;

export type TooltipVariant = 'default' | 'delayed' | 'instant';

const ProvidedContext = createContext(false);

export function TooltipProvider({
  delayDuration = TOOLTIP_DEFAULT_DELAY_MS,
  skipDelayDuration = TOOLTIP_SKIP_DELAY_MS,
  ...settings
}: ComponentProps<typeof TooltipPrimitive.Provider>) {
  return (
    <ProvidedContext value={true}>
      <TooltipPrimitive.Provider
        delayDuration={delayDuration}
        skipDelayDuration={skipDelayDuration}
        {...settings}
      />
    </ProvidedContext>
  );
}

export const Tooltip = TooltipPrimitive.Root;
export const TooltipTrigger = TooltipPrimitive.Trigger;

export interface TooltipContentProps extends ComponentProps<typeof TooltipPrimitive.Content> {
  variant?: TooltipVariant;
}

export function TooltipContent({
  sideOffset = 4,
  variant = 'default',
  className,
  style,
  ...attributes
}: TooltipContentProps) {
  const zIndex = Math.max(100, useStackingLevel());
  return (
    <TooltipPrimitive.Portal>
      <TooltipPrimitive.Content
        {...attributes}
        collisionPadding={8}
        sideOffset={sideOffset}
        className={joinClassNames(
          'max-w-80 origin-(--radix-tooltip-content-transform-origin) overflow-hidden break-words rounded-compact-control border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default px-ds-8 py-ds-6 text-ds-ink-default-default text-ds-text-meta shadow-floating backdrop-blur-sm',
          variant !== 'instant' && 'kit-tooltip',
          className,
        )}
        style={mergeStyleVars(TOOLTIP_STYLE_VARS, { zIndex, ...style })}
      />
    </TooltipPrimitive.Portal>
  );
}

/** The delay of a variant; the default variant uses the provider's. */
function tooltipDelayForVariant(variant: TooltipVariant): number | undefined {
  if (variant === 'instant') return 0;
  return variant === 'delayed' ? TOOLTIP_DELAYED_MS : undefined;
}

export interface TooltipSimpleProps extends Omit<TooltipContentProps, 'content'> {
  /** The element that the tooltip belongs to. */
  children: ReactNode;
  content: ReactNode;
  /** Without vertical padding. */
  compact?: boolean;
  /** Overrides the variant's delay. */
  delayDuration?: number;
  enabled?: boolean;
}

export function TooltipSimple({
  children,
  content,
  compact = false,
  delayDuration,
  enabled = true,
  variant = 'default',
  className,
  ...bubble
}: TooltipSimpleProps) {
  const isProvided = useContext(ProvidedContext);
  const [isOpen, setIsOpen] = useState(false);
  // Must not reappear by itself when the tooltip is enabled again.
  if (isOpen && !enabled) setIsOpen(false);

  const tooltip = (
    <Tooltip
      open={enabled && isOpen}
      onOpenChange={(open) => enabled && setIsOpen(open)}
      delayDuration={delayDuration ?? tooltipDelayForVariant(variant)}
    >
      <TooltipTrigger asChild>
        <TriggerSurface isEnabled={enabled}>{children}</TriggerSurface>
      </TooltipTrigger>
      {enabled && (
        <TooltipContent
          {...bubble}
          variant={variant}
          className={joinClassNames(compact && 'py-0', className)}
        >
          {content}
        </TooltipContent>
      )}
    </Tooltip>
  );
  return isProvided ? tooltip : <TooltipProvider>{tooltip}</TooltipProvider>;
}

interface TriggerSurfaceProps extends ComponentProps<typeof Slot.Root> {
  isEnabled: boolean;
  'data-state'?: string;
}

/** Adds the tooltip's behaviour to its trigger, except for what would interfere there. */
function TriggerSurface({
  isEnabled,
  // The trigger may also open a menu or dialog, whose state this would hide.
  'data-state': _state,
  onPointerMove,
  onFocus,
  ...behaviour
}: TriggerSurfaceProps) {
  return (
    <Slot.Root
      {...behaviour}
      // Refusing only to open would leave this one counted as open, and the next without delay.
      onPointerMove={isEnabled ? onPointerMove : undefined}
      onFocus={(event) => {
        // A focus that comes from nowhere returned from a menu, a form or another window: the user
        // didn't ask for a tooltip, which would cover what they go on with.
        const isAsked = event.relatedTarget !== null && event.target.matches(':focus-visible');
        if (isEnabled && isAsked) onFocus?.(event);
      }}
    />
  );
}
