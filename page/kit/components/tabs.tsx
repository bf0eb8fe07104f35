/*
 * Styles Radix tabs in four appearances and keeps tabs without panels from pointing to one. A list
 * hands its appearance down by context, and a trigger takes it unless it has its own. Word about
 * panels goes the other way: a mounted panel reports to the surrounding `Tabs`, which makes the
 * triggers render again with their link. For two of the appearances the list also adds a sliding
 * indicator, which finds the active tab by the attributes that the trigger sets.
 */
import { Tabs as TabsPrimitive } from 'radix-ui';
import { type ComponentProps, createContext, useContext, useEffect, useRef, useState } from 'react';
import { joinClassNames } from './class-names.ts';
import { TabsIndicator } from './tabs-indicator.tsx';

/**
 * "default": a filled strip of pills. "outline": the same with a line under the active tab.
 * "border": bare tabs with an accent bar. "ghost": full-width items for vertical menus.
 */
type TabsAppearance = 'default' | 'outline' | 'border' | 'ghost';

interface AppearanceProps {
  appearance?: TabsAppearance;
  /** An older name of `appearance`. */
  variant?: TabsAppearance;
}

/**
 * The fallback serves a trigger that stands outside a list.
 */
const TabsAppearanceContext = createContext<TabsAppearance>('default');

/** Whether the tabs have panels. Some only choose a setting, and must not point to any. */
const PanelsContext = createContext<[boolean, (hasPanels: boolean) => void]>([false, () => {}]);

export function Tabs(attributes: ComponentProps<typeof TabsPrimitive.Root>) {
  // The pair of value and setter from `useState` is the context value as it is, so triggers read
  // the first part and panels call the second. Nested tabs have a pair of their own.
  return (
    <PanelsContext value={useState(false)}>
      <TabsPrimitive.Root {...attributes} />
    </PanelsContext>
  );
}

/**
 * Classes of the block around the list. "border" must not clip: its bar starts 8 pixels below the
 * tab, just where the 8 pixels of padding end.
 */
const FRAMES: Record<TabsAppearance, string> = {
  default: 'overflow-hidden rounded-[12px] ring-1 ring-ds-hairline-default-default',
  outline: 'overflow-hidden rounded-[12px]',
  border: 'pb-2',
  ghost: 'overflow-hidden',
};

const LISTS: Record<TabsAppearance, string> = {
  default: 'rounded-[12px] bg-ds-neutral-strong-default',
  outline:
    'rounded-[12px] border border-ds-hairline-default-default border-solid bg-ds-neutral-strong-default p-0.5',
  border: 'gap-2',
  ghost: 'gap-1.5',
};

export interface TabsListProps extends ComponentProps<typeof TabsPrimitive.List>, AppearanceProps {}

export function TabsList({
  appearance: asked,
  variant,
  className,
  children,
  ...attributes
}: TabsListProps) {
  // The newer name wins: `appearance="ghost"` with `variant="border"` gives "ghost".
  const appearance = asked ?? variant ?? 'default';
  // This block is `relative`, which makes it the offset parent of the tabs. The indicator measures
  // and is placed against it, so nothing positioned may come between the two.
  const frame = useRef<HTMLDivElement>(null);
  // The key gives each appearance an indicator of its own, so a change between them starts afresh
  // instead of sliding from a place measured for the other.
  return (
    <TabsAppearanceContext value={appearance}>
      <div ref={frame} className={joinClassNames('relative flex flex-row', FRAMES[appearance])}>
        <TabsPrimitive.List
          {...attributes}
          data-tabs-appearance={appearance}
          className={joinClassNames(
            'flex items-center data-[orientation=vertical]:size-full data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch data-[orientation=vertical]:justify-start',
            LISTS[appearance],
            className,
          )}
        >
          {children}
        </TabsPrimitive.List>
        {(appearance === 'outline' || appearance === 'border') && (
          <TabsIndicator key={appearance} frame={frame} appearance={appearance} />
        )}
      </div>
    </TabsAppearanceContext>
  );
}

const FOCUS_RING =
  'focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-offset-2';
/**
 * The focus ring lies inside because the frames of both appearances that use this clip what sticks
 * out.
 */
const PILL = `gap-1 whitespace-nowrap rounded-[12px] bg-ds-neutral-strong-default px-2 py-1 text-ds-ink-default-default data-[state=active]:bg-ds-neutral-subtle-default data-[state=active]:shadow-control focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset`;

const TRIGGERS: Record<TabsAppearance, string> = {
  default: PILL,
  outline: PILL,
  border: `${FOCUS_RING} h-control-md min-h-control-md shrink-0 gap-1 whitespace-nowrap rounded-compact-control border border-transparent px-2 text-ds-ink-muted-default hover:bg-ds-neutral-subtle-default hover:text-ds-ink-default-default data-[state=inactive]:hover:ring-1 data-[state=inactive]:hover:ring-ds-hairline-default-default data-[state=active]:text-ds-ink-default-default focus-visible:ring-offset-ds-neutral-default-default`,
  ghost: `${FOCUS_RING} w-full justify-start gap-2 rounded-[12px] px-3 py-1.5 text-ds-ink-muted-default data-[state=inactive]:opacity-70 data-[state=inactive]:hover:bg-ds-neutral-default-hover data-[state=inactive]:hover:opacity-100 data-[state=active]:bg-ds-neutral-default-default data-[state=active]:text-ds-ink-default-default focus-visible:ring-offset-ds-neutral-default-default`,
};

export interface TabsTriggerProps
  extends ComponentProps<typeof TabsPrimitive.Trigger>,
    AppearanceProps {}

export function TabsTrigger({
  appearance: asked,
  variant,
  className,
  ...attributes
}: TabsTriggerProps) {
  // A trigger whose appearance differs from its list's isn't found by the indicator, which
  // searches for its own appearance.
  const ofList = useContext(TabsAppearanceContext);
  const appearance = asked ?? variant ?? ofList;
  const [hasPanels] = useContext(PanelsContext);
  // An explicit undefined overrides the `aria-controls` that Radix would set. It comes before the
  // caller's attributes, so a caller can still name a target. `data-tabs-appearance` comes after
  // them, since the indicator relies on it.
  return (
    <TabsPrimitive.Trigger
      {...(!hasPanels && { 'aria-controls': undefined })}
      {...attributes}
      data-tabs-appearance={appearance}
      data-value={attributes.value}
      className={joinClassNames(
        'inline-flex cursor-pointer items-center justify-center font-semibold text-ds-text-base outline-none transition-[background-color,color,opacity]',
        'disabled:pointer-events-none disabled:opacity-50 [&_svg]:shrink-0 [&_svg]:text-ds-ink-default-default',
        TRIGGERS[appearance],
        className,
      )}
    />
  );
}

export function TabsContent({
  className,
  children,
  ...attributes
}: ComponentProps<typeof TabsPrimitive.Content>) {
  const [, setHasPanels] = useContext(PanelsContext);
  // Runs for an inactive panel too, as the component is mounted even when Radix shows nothing of
  // it. The triggers therefore gain their link right after the first render, whichever tab is
  // active.
  useEffect(() => setHasPanels(true), [setHasPanels]);
  // Radix renders the children of an inactive panel only if told to with `forceMount`. Otherwise
  // the inner block is inserted anew when its tab is chosen, which lets it fade in from its
  // starting style.
  return (
    <TabsPrimitive.Content
      {...attributes}
      className={joinClassNames(
        'mt-2 outline-none focus-visible:ring-offset-ds-neutral-subtle-default',
        FOCUS_RING,
        className,
      )}
    >
      <div className="flex flex-col gap-4 transition-opacity duration-200 motion-reduce:transition-none starting:opacity-0">
        {children}
      </div>
    </TabsPrimitive.Content>
  );
}
