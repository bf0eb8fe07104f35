/*
 * Renders a wall of buttons that open the kit's dialogs and alerts in different sizes, overlays
 * and wordings. Dialogs lays them out; Example builds a full dialog with a nested confirmation,
 * while Alert and DeleteFromMenu show an AlertDialog by itself. The open state lives in the small
 * component that owns the button, so opening one example leaves the others alone. The alerts are
 * controlled from outside: a button or menu item sets the state, and onClose resets it.
 */
import { type ReactNode, useState } from 'react';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Button } from '#page/kit/components/button.tsx';
import {
  Dialog,
  DialogContent,
  type DialogContentProps,
  DialogContentSection,
  DialogHeader,
  DialogTrigger,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { Input } from '#page/kit/components/input.tsx';
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '#page/kit/components/select.tsx';

/**
 * The const assertion keeps the literal types, so an entry can be passed as the size prop; without
 * it, size would be a plain string. The entries also serve as React keys and must stay distinct.
 */
const SIZES = ['sm', 'md', 'lg'] as const;
const OVERLAYS = ['light', 'dark', 'dimmed'] as const;

export default function Dialogs() {
  // The long dialog gets thirty paragraphs, from "Paragraph 1" to "Paragraph 30", because index
  // starts at 0 and 1 is added. The numbered text is also the key.
  return (
    <div className="flex flex-wrap gap-3">
      {SIZES.map((size) => (
        <Example key={size} label={`Size ${size}`} size={size}>
          <p>Everyone who has the link can read the report.</p>
        </Example>
      ))}
      {OVERLAYS.map((overlay) => (
        <Example key={overlay} label={`Overlay ${overlay}`} overlayVariant={overlay}>
          <Languages />
        </Example>
      ))}
      <Example label="Long dialog">
        <div className="flex flex-col gap-4">
          {Array.from({ length: 30 }, (_, index) => `Paragraph ${index + 1}`).map((text) => (
            <p key={text}>{text}: the team found three more sources and compares their figures.</p>
          ))}
        </div>
      </Example>
      <Alert label="Alert" />
      <Alert
        label="Rename"
        title="Rename Space"
        confirmText="Save"
        confirmVariant="primary"
        content={<Input aria-label="Space name" defaultValue="Quarterly report" />}
      />
      <Alert label="Notice" title="Cookies updated" confirmVariant="secondary" hideCancel />
      <DeleteFromMenu />
    </div>
  );
}

/**
 * Takes label and children out for the button and the body, and passes what is left, such as size
 * or overlayVariant, to DialogContent. A new DialogContent prop can therefore be tried from
 * Dialogs without a change here.
 */
function Example({
  label,
  children,
  ...content
}: DialogContentProps & { label: string; children: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false);
  // Separate from isOpen because both layers are open at once: Publish in the footer sets this one
  // and leaves the dialog standing behind the question. Confirming the question then closes the
  // dialog, while backing out goes through onClose and keeps it open.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>
        <Button variant="outline">{label}</Button>
      </DialogTrigger>
      <DialogContent {...content}>
        <DialogHeader
          title="Share the report"
          subtitle="It stays on this computer until you publish it."
          tooltip="Published reports can be withdrawn."
          showTooltip
          showBackButton
        />
        <DialogContentSection>{children}</DialogContentSection>
        <DialogFooter
          showCancelButton
          showConfirmButton
          confirmButtonText="Publish"
          onCancel={() => setIsOpen(false)}
          onConfirm={() => setIsAsking(true)}
        />
      </DialogContent>
      <AlertDialog
        isOpen={isAsking}
        onClose={() => setIsAsking(false)}
        onConfirm={() => setIsOpen(false)}
        title="Publish the report?"
        message="Everyone who has the link can read it."
        confirmText="Publish"
        confirmTone="neutral"
      />
    </Dialog>
  );
}

function Languages() {
  return (
    <Select defaultValue="English">
      <SelectTrigger title="Language" wrapperClassName="w-full">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {['English', 'Français', 'Deutsch'].map((language) => (
          <SelectItem key={language} value={language}>
            {language}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}

/**
 * The props of AlertDialog are partial here so that a call can give just a label. They are spread
 * before isOpen, onClose and onConfirm, so a caller cannot replace these three.
 */
function Alert({
  label,
  content,
  ...question
}: Partial<Parameters<typeof AlertDialog>[0]> & { label: string; content?: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button variant="outline" onClick={() => setIsOpen(true)}>
        {label}
      </Button>
      <AlertDialog
        {...question}
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        onConfirm={() => {}}
      >
        {content}
      </AlertDialog>
    </>
  );
}

function DeleteFromMenu() {
  // One value holds both whether the alert is open and what it asks about: undefined means closed,
  // and choosing the menu item stores "Draft", which opens it with the title "Delete Draft?".
  const [name, setName] = useState<string>();
  // The alert stands beside the menu, not inside its content, so it does not depend on the menu
  // staying open.
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="outline">Alert from a menu</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={() => setName('Draft')}>Delete the draft</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <AlertDialog
        isOpen={name !== undefined}
        onClose={() => setName(undefined)}
        onConfirm={() => {}}
        title={`Delete ${name}?`}
        message="This action cannot be undone."
        confirmText="Delete"
      />
    </>
  );
}
