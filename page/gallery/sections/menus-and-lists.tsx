/*
 * Lays out the kit's menus, popovers, select fields and command menu side by side. Model and Day
 * are thin wrappers that forward trigger props, so the grid can compare the same states on a
 * Select and on a Popover trigger. Commands supplies one list of commands to two hosts: the inline
 * CommandMenu at the bottom and the dialog opened by Palette. SessionMenu and Palette hold their
 * own state, while the selects and popovers are left uncontrolled.
 */
import { Archive, Bell, Calendar, Copy, Pencil, Search, Settings2, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '#page/kit/components/button.tsx';
import {
  CommandMenu,
  CommandMenuDialog,
  CommandMenuEmpty,
  CommandMenuGroup,
  CommandMenuInput,
  CommandMenuItem,
  CommandMenuList,
  CommandMenuSeparator,
} from '#page/kit/components/command-menu.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import {
  Popover,
  PopoverClose,
  PopoverContent,
  PopoverTrigger,
} from '#page/kit/components/popover.tsx';
import {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectTrigger,
  type SelectTriggerProps,
  SelectValue,
} from '#page/kit/components/select.tsx';

/**
 * The Model and Day calls differ just in the props they hand on. Those without a title carry an
 * aria-label instead, so that the field still has a name for assistive technology.
 */
export default function MenusAndLists() {
  return (
    <>
      <div className="flex flex-wrap items-start gap-3">
        <SessionMenu />
        <Popover>
          <PopoverTrigger asChild>
            <Button variant="outline">Popover</Button>
          </PopoverTrigger>
          <PopoverContent className="flex w-64 flex-col gap-3 p-3">
            <p>The team works on one report at a time.</p>
            <PopoverClose asChild>
              <Button size="sm" variant="secondary" className="self-end">
                Got it
              </Button>
            </PopoverClose>
          </PopoverContent>
        </Popover>
        <Palette />
      </div>
      <div className="grid grid-cols-2 gap-4 md:grid-cols-4">
        <Model title="Model" required tooltip="Answers the questions of the team." />
        <Model title="Unknown" state="error" note="This model was withdrawn." />
        <Model title="Checked" state="success" note="The key works." />
        <Model title="Disabled" disabled note="Set by your team." />
        <Model variant="secondary" aria-label="Secondary" />
        <Model size="sm" aria-label="Small" />
        <Model size="xs" aria-label="Extra small" />
        <Model aria-label="Empty" defaultValue="" />
        <Day title="Day" required note="Every week." />
        <Day title="Unknown" state="error" note="Choose a day." />
        <Day title="Checked" state="success" />
        <Day title="Disabled" disabled />
      </div>
      <CommandMenu className="max-w-sm rounded-popover border border-ds-hairline-default-default bg-ds-neutral-subtle-default">
        <Commands />
      </CommandMenu>
    </>
  );
}

/**
 * Combines plain, disabled, nested, checkbox and radio items in one menu. The plain items have no
 * handler, so choosing Rename or Delete changes nothing here; the checkbox and the radio group do
 * keep what was chosen.
 */
function SessionMenu() {
  // Held here, outside the menu's content, so the choice is still there when the menu is closed
  // and opened again. The same goes for order.
  const [isPinned, setIsPinned] = useState(true);
  // Has to equal the value of one of the radio items, "newest" or "name", for that item to show as
  // chosen.
  const [order, setOrder] = useState('newest');
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline">Menu</Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-56">
        <DropdownMenuLabel>Session</DropdownMenuLabel>
        <DropdownMenuItem>
          <Pencil aria-hidden /> Rename
        </DropdownMenuItem>
        <DropdownMenuItem disabled>
          <Copy aria-hidden /> Duplicate
        </DropdownMenuItem>
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>
            <Archive aria-hidden /> Move to
          </DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <DropdownMenuItem>Reports</DropdownMenuItem>
            <DropdownMenuItem>Research</DropdownMenuItem>
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem checked={isPinned} onCheckedChange={setIsPinned}>
          Pinned
        </DropdownMenuCheckboxItem>
        <DropdownMenuSeparator />
        <DropdownMenuRadioGroup value={order} onValueChange={setOrder}>
          <DropdownMenuRadioItem value="newest">Newest first</DropdownMenuRadioItem>
          <DropdownMenuRadioItem value="name">By name</DropdownMenuRadioItem>
        </DropdownMenuRadioGroup>
        <DropdownMenuSeparator />
        <DropdownMenuItem className="text-ds-error-text">
          <Trash2 aria-hidden /> Delete
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Pulls defaultValue out of the trigger props because the selection belongs to Select, not to the
 * trigger; what remains goes to SelectTrigger. The fallback to "swift" applies when the caller
 * leaves the prop out, and a value that is passed in is kept even if it matches no item.
 */
function Model({ defaultValue = 'swift', ...trigger }: SelectTriggerProps) {
  // The prop's type comes from the trigger, so String turns it into the string that Select
  // compares with its item values; a number 5 would become "5". The wrapper class comes after the
  // spread, so it wins over one from the caller.
  return (
    <Select defaultValue={String(defaultValue)}>
      <SelectTrigger {...trigger} wrapperClassName="w-full">
        <SelectValue placeholder="Choose a model" />
      </SelectTrigger>
      <SelectContent>
        <SelectGroup>
          <SelectLabel>On this computer</SelectLabel>
          <SelectItem value="swift">Swift</SelectItem>
          <SelectItem value="thorough">Thorough, with a very long name</SelectItem>
        </SelectGroup>
        <SelectItem value="distant" disabled>
          Distant
        </SelectItem>
      </SelectContent>
    </Select>
  );
}

/**
 * Takes the prop type straight from PopoverTrigger, so it follows changes made there. The calendar
 * icon is set after the spread and replaces a leadingIcon from the caller. The text "Monday" is
 * fixed: the popover holds no date picker and nothing is written back to the trigger.
 */
function Day(trigger: Parameters<typeof PopoverTrigger>[0]) {
  return (
    <Popover>
      <PopoverTrigger {...trigger} leadingIcon={<Calendar aria-hidden className="size-icon-md" />}>
        Monday
      </PopoverTrigger>
      <PopoverContent className="p-3">A calendar</PopoverContent>
    </Popover>
  );
}

/**
 * The button is not a trigger part of the dialog, so it opens it by setting the state itself.
 * Closing comes back through onOpenChange, which stores the value the dialog reports.
 */
function Palette() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button variant="outline" onClick={() => setIsOpen(true)}>
        Command menu
      </Button>
      <CommandMenuDialog open={isOpen} onOpenChange={setIsOpen}>
        <Commands />
      </CommandMenuDialog>
    </>
  );
}

/**
 * Returns a fragment without a menu root, so it has to be rendered inside CommandMenu or
 * CommandMenuDialog. An edit here shows up in both places. The empty message sits in the list
 * beside the groups.
 */
function Commands() {
  return (
    <>
      <CommandMenuInput placeholder="Type a command or search…" />
      <CommandMenuList>
        <CommandMenuEmpty>No results found.</CommandMenuEmpty>
        <CommandMenuGroup heading="Today">
          <CommandMenuItem>
            <Calendar aria-hidden /> Calendar
          </CommandMenuItem>
          <CommandMenuItem>
            <Search aria-hidden /> Search the reports
          </CommandMenuItem>
          <CommandMenuItem disabled>
            <Bell aria-hidden /> Reminders
          </CommandMenuItem>
        </CommandMenuGroup>
        <CommandMenuSeparator />
        <CommandMenuGroup heading="Settings">
          <CommandMenuItem>
            <Settings2 aria-hidden /> Appearance
          </CommandMenuItem>
        </CommandMenuGroup>
      </CommandMenuList>
    </>
  );
}
