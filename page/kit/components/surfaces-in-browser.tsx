/*
 * Mounts one screen with a menu, two popovers, a dialog with a select, an alert, a command menu
 * and a toaster, so that they can be opened over one another in a real browser. Their callbacks
 * append to `told`, which hangs on `window` beside functions that raise a notice, shift the layout
 * or take the menu away. `Screen` holds the state: a press sets a flag or a name there, and the
 * flag or name decides which surface is open. The alert is shared, and `deleting` says both
 * whether it is open and what it asks about.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import '#page/foundation/texts/translation.ts';
import '../../styles.css';
import { AlertDialog } from './alert-dialog.tsx';
import {
  CommandMenuDialog,
  CommandMenuEmpty,
  CommandMenuGroup,
  CommandMenuInput,
  CommandMenuItem,
  CommandMenuList,
} from './command-menu.tsx';
import { Dialog, DialogContent, DialogHeader } from './dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from './dropdown-menu.tsx';
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from './select.tsx';
import { Toaster, toast } from './toaster.tsx';

// The screen that surfaces.browser.test.ts uses; `told` is what its parts called.
const told: string[] = [];
/**
 * Such a notice doesn't run out, so a slow run can't lose it before its button is pressed.
 */
const notify = (text: string) =>
  toast(text, {
    duration: Number.POSITIVE_INFINITY,
    action: { label: 'Try again', onClick: () => told.push('again') },
  });
// The array itself is exposed, so later pushes show up in `window.told`. It must be added to, not
// replaced.
Object.assign(window, { told, notify });

/**
 * `moveEverything` and `removeRow` reach `window` during the render, so they exist only once the
 * screen has been drawn. Assigning them again on later renders changes nothing, as React's setters
 * stay the same.
 */
function Screen() {
  // One switch for two changes at once: a block 100 pixels high pushes the buttons down, and the
  // menu gains an entry above "Delete".
  const [isLate, setIsLate] = useState(false);
  Object.assign(window, { moveEverything: () => setIsLate(true) });
  // Takes away the whole menu, its button included, even while it is open.
  const [isRowGone, setIsRowGone] = useState(false);
  Object.assign(window, { removeRow: () => setIsRowGone(true) });
  const [isEditing, setIsEditing] = useState(false);
  // Undefined means that no question is open; otherwise the word ends up in the title and in what
  // is told.
  const [deleting, setDeleting] = useState<string>();
  const [isSearching, setIsSearching] = useState(false);
  // F2 adds to these: at two commands comes "Open a file", at three "Open a folder". The texts are
  // the rows' React keys too, so they have to differ.
  const [commands, setCommands] = useState(['Open a Space', 'Close the window']);
  return (
    <>
      {isLate && <p style={{ height: 100 }}>Something new</p>}
      <button type="button" onClick={() => setIsEditing(true)}>
        Edit
      </button>
      {!isRowGone && (
        <DropdownMenu>
          <DropdownMenuTrigger>More</DropdownMenuTrigger>
          <DropdownMenuContent>
            {isLate && <DropdownMenuItem>Rename</DropdownMenuItem>}
            <DropdownMenuItem onSelect={() => setDeleting('session')}>Delete</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      <button type="button" onClick={() => setIsSearching(true)}>
        Search
      </button>
      {['First', 'Second'].map((name) => (
        <Popover key={name}>
          <PopoverTrigger asChild>
            <button type="button">{name}</button>
          </PopoverTrigger>
          <PopoverContent preventCloseOnTriggerInteraction>{name} panel</PopoverContent>
        </Popover>
      ))}

      <Dialog open={isEditing} onOpenChange={setIsEditing}>
        <DialogContent overlayVariant="dimmed">
          <DialogHeader title="Edit" />
          <Select onValueChange={(model) => told.push(model)}>
            <SelectTrigger title="Model">
              <SelectValue placeholder="None" />
            </SelectTrigger>
            <SelectContent>
              <SelectItem value="swift">Swift</SelectItem>
              <SelectItem value="thorough">Thorough</SelectItem>
            </SelectContent>
          </Select>
          <button type="button" onClick={() => setDeleting('model')}>
            Remove
          </button>
          <button
            type="button"
            onClick={() => {
              // React applies both changes in one render, so the dialog starts to close just as
              // the alert opens, and the pressed button goes away with the dialog.
              setIsEditing(false);
              setDeleting('draft');
            }}
          >
            Discard
          </button>
        </DialogContent>
      </Dialog>
      {/* Not inside the dialog: so do screens that ask one question from several places. */}
      <AlertDialog
        isOpen={deleting !== undefined}
        title={`Delete the ${deleting}?`}
        onConfirm={() => told.push(`delete ${deleting}`)}
        onClose={() => {
          // Told for every way of closing, so a confirmed question leaves two entries, such as
          // "delete model" and "close".
          told.push('close');
          setDeleting(undefined);
        }}
      />
      <CommandMenuDialog open={isSearching} onOpenChange={setIsSearching}>
        <CommandMenuInput
          placeholder="Command"
          onKeyDown={(event) =>
            event.key === 'F2' &&
            setCommands([...commands, commands.length > 2 ? 'Open a folder' : 'Open a file'])
          }
        />
        <CommandMenuList>
          <CommandMenuEmpty>Nothing found</CommandMenuEmpty>
          <CommandMenuGroup heading="Commands">
            {commands.map((command) => (
              <CommandMenuItem key={command} onSelect={(chosen) => told.push(chosen)}>
                {command}
              </CommandMenuItem>
            ))}
          </CommandMenuGroup>
          <CommandMenuGroup heading="Help">
            <CommandMenuItem disabled>Open the manual</CommandMenuItem>
          </CommandMenuGroup>
        </CommandMenuList>
      </CommandMenuDialog>
      <Toaster position="top-center" offset={{ top: 270 }} style={{ zIndex: 999 }} />
    </>
  );
}

createRoot(document.body.appendChild(document.createElement('div'))).render(<Screen />);
