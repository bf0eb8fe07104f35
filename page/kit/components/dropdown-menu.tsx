/*
 * Dresses Radix's dropdown menu in the kit's styles. DropdownMenu settles whether the menu is open
 * and shares that through a context above the primitive; the menu and its submenus wrap their
 * entries in StillEntries, which comes from the same module as the context. Rows build on one
 * shared row class, and rows with a mark add a fixed space at their start. The main menu also
 * hooks into its element's arrival and removal to hold its place and to deal with clicks that come
 * too late.
 */
import { Check, ChevronRight, Circle } from 'lucide-react';
import { DropdownMenu as MenuPrimitive } from 'radix-ui';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { catchLateClicks } from './catch-late-clicks.ts';
import { joinClassNames } from './class-names.ts';
import { stayInPlace } from './stay-in-place.ts';
import { MenuOpenContext, StillEntries } from './still-entries.tsx';
import { FLOATING_SURFACE_CLASS, MENU_ROW_CLASS, useStackingLevel } from './surfaces.ts';

export const DropdownMenuTrigger = MenuPrimitive.Trigger;
export const DropdownMenuGroup = MenuPrimitive.Group;
export const DropdownMenuSub = MenuPrimitive.Sub;
export const DropdownMenuRadioGroup = MenuPrimitive.RadioGroup;

/**
 * Radix sets the variable for the transform origin on the content, so the zoom starts from the
 * side where the trigger is.
 */
const SURFACE_CLASS = `${FLOATING_SURFACE_CLASS} kit-floating-zoom origin-(--radix-dropdown-menu-content-transform-origin) bg-ds-neutral-subtle-default`;

export function DropdownMenu({
  open,
  onOpenChange,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.Root>) {
  const [isOpened, setIsOpened] = useState(false);
  // A given open wins, even when it is false; only undefined falls back to the own state. The
  // state is kept here, not in the primitive, because the context around it needs the value too.
  const isOpen = open ?? isOpened;
  return (
    <MenuOpenContext value={isOpen}>
      <MenuPrimitive.Root
        {...attributes}
        open={isOpen}
        onOpenChange={(shouldOpen) => {
          // Recorded in both modes, but without effect while the caller passes open.
          setIsOpened(shouldOpen);
          onOpenChange?.(shouldOpen);
        }}
      />
    </MenuOpenContext>
  );
}

/**
 * collisionPadding stands before the spread, so a caller can replace it, while sideOffset gets its
 * default in the parameters.
 */
export function DropdownMenuContent({
  sideOffset = 4,
  onCloseAutoFocus,
  className,
  style,
  children,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.Content>) {
  return (
    <MenuPrimitive.Portal>
      <MenuPrimitive.Content
        collisionPadding={8}
        {...attributes}
        ref={stayInPlaceOnceShown}
        sideOffset={sideOffset}
        onCloseAutoFocus={(event) => {
          // While it faded out, the user may have begun to type elsewhere.
          if (document.activeElement !== document.body) event.preventDefault();
          // Comes after the check, so the caller can see in defaultPrevented whether the focus is
          // already elsewhere. If nobody prevents the event, Radix focuses the trigger.
          onCloseAutoFocus?.(event);
        }}
        className={joinClassNames(
          SURFACE_CLASS,
          'max-h-(--radix-dropdown-menu-content-available-height) overflow-y-auto overflow-x-hidden p-ds-xs',
          className,
        )}
        style={{ zIndex: useStackingLevel(), ...style }}
      >
        <StillEntries>{children}</StillEntries>
      </MenuPrimitive.Content>
    </MenuPrimitive.Portal>
  );
}

/**
 * A ref callback that returns its cleanup, which React runs when the element is removed. It stands
 * outside the component to stay the same function on every render; an inline one would end and
 * restart the staying each time.
 */
function stayInPlaceOnceShown(menu: HTMLElement | null) {
  if (!menu) return;
  const endStaying = stayInPlace(menu);
  // Radix sets data-state to closed before the menu fades out. A menu that still says open here
  // was therefore removed without having been closed.
  return () => {
    endStaying();
    // It has gone with its row.
    if (menu.dataset.state === 'open') catchLateClicks(menu);
  };
}

/**
 * Belongs in a DropdownMenuSub beside its trigger. The context it sits under tells whether the
 * whole menu is open, not this submenu.
 */
export function DropdownMenuSubContent({
  className,
  style,
  children,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.SubContent>) {
  return (
    <MenuPrimitive.SubContent
      collisionPadding={8}
      {...attributes}
      className={joinClassNames(SURFACE_CLASS, 'overflow-hidden p-1', className)}
      style={{ zIndex: useStackingLevel(), ...style }}
    >
      <StillEntries>{children}</StillEntries>
    </MenuPrimitive.SubContent>
  );
}

interface Inset {
  /** Aligns the text with that of rows that have a mark. */
  inset?: boolean;
}

export function DropdownMenuItem({
  inset = false,
  className,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.Item> & Inset) {
  return (
    <MenuPrimitive.Item
      {...attributes}
      className={joinClassNames(
        MENU_ROW_CLASS,
        'min-h-control-lg gap-2 px-2 py-1.5',
        inset && 'ps-8',
        className,
      )}
    />
  );
}

/**
 * The mark starts at 2 spacing units and is 4 wide, so it ends at 6; text that starts at 8 keeps a
 * gap of 2. Inset items and labels use the same ps-8, so change them together.
 */
const MARKED_ROW_CLASS = `${MENU_ROW_CLASS} min-h-control-lg py-1.5 pe-2 ps-8`;

export function DropdownMenuCheckboxItem({
  className,
  children,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.CheckboxItem>) {
  return (
    <MenuPrimitive.CheckboxItem
      {...attributes}
      className={joinClassNames(MARKED_ROW_CLASS, className)}
    >
      <Mark>
        <Check aria-hidden />
      </Mark>
      {children}
    </MenuPrimitive.CheckboxItem>
  );
}

/**
 * Needs a DropdownMenuRadioGroup around it, whose value decides which row shows the circle.
 */
export function DropdownMenuRadioItem({
  className,
  children,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.RadioItem>) {
  return (
    <MenuPrimitive.RadioItem
      {...attributes}
      className={joinClassNames(MARKED_ROW_CLASS, className)}
    >
      <Mark>
        <Circle aria-hidden className="size-2 fill-current" />
      </Mark>
      {children}
    </MenuPrimitive.RadioItem>
  );
}

/**
 * Radix renders the indicator only while the row is checked. The span around it is taken out of
 * the flow, so the text doesn't move when the mark comes or goes.
 */
function Mark({ children }: { children: ReactNode }) {
  return (
    <span className="absolute start-2 flex size-4 items-center justify-center">
      <MenuPrimitive.ItemIndicator className="flex">{children}</MenuPrimitive.ItemIndicator>
    </span>
  );
}

/**
 * Keeps its highlight while its submenu is open, even when the pointer has moved on into it. The
 * arrow is mirrored in right-to-left text, where submenus open to the left.
 */
export function DropdownMenuSubTrigger({
  inset = false,
  className,
  children,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.SubTrigger> & Inset) {
  return (
    <MenuPrimitive.SubTrigger
      {...attributes}
      className={joinClassNames(
        MENU_ROW_CLASS,
        'gap-2 px-2 py-1.5 data-[state=open]:bg-ds-neutral-default-hover [&_svg]:pointer-events-none',
        inset && 'ps-3',
        className,
      )}
    >
      {children}
      <ChevronRight aria-hidden className="ms-auto rtl:-scale-x-100" />
    </MenuPrimitive.SubTrigger>
  );
}

export function DropdownMenuLabel({
  inset = false,
  className,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.Label> & Inset) {
  return (
    <MenuPrimitive.Label
      {...attributes}
      className={joinClassNames(
        'px-2 py-1.5 font-semibold text-ds-text-base',
        inset && 'ps-8',
        className,
      )}
    />
  );
}

/**
 * The negative margin offsets a padding of one unit, as the submenu has, so that the line runs
 * from edge to edge.
 */
export function DropdownMenuSeparator({
  className,
  ...attributes
}: ComponentProps<typeof MenuPrimitive.Separator>) {
  return (
    <MenuPrimitive.Separator
      {...attributes}
      className={joinClassNames('-mx-1 my-1 h-px bg-ds-hairline-default-default', className)}
    />
  );
}
