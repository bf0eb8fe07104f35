/*
 * Shows the kit's single-line and multi-line text fields in their states, sizes and variants. The
 * fields are uncontrolled: they start from defaultValue or a placeholder, and what is typed stays
 * in the field itself. Two grids separate inputs from text areas, and both run through the same
 * list of states before or between hand-written cases.
 */
import { Eye, FolderOpen, Mail } from 'lucide-react';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';

/**
 * Shared by Input and Textarea, so an entry has to be a state that both accept. The word also
 * becomes the field's title and key. Passing "hover" as a prop shows that state without a pointer.
 */
const STATES = ['default', 'hover', 'input', 'error', 'success'] as const;
/**
 * Puts an address in the middle of a sentence, so the note has text on both sides of it.
 */
const NOTE = 'See https://example.com/keys for how to get one.';

export default function TextFields() {
  // Some fields combine props that compete: one is disabled and in the error state, another is
  // both required and optional. The folder field fills its leading icon, back icon and trailing
  // button at once, which leaves the least room for its path. The last text area sets its default
  // through a JavaScript expression, because \n in a plain JSX attribute string would not become a
  // line break.
  return (
    <>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(240px,1fr))] gap-6">
        {STATES.map((state) => (
          <Input key={state} title={state} state={state} placeholder="Write here" note={NOTE} />
        ))}
        <Input title="Disabled" disabled state="error" placeholder="Write here" note="Not now" />
        <Input title="Name" required optional tooltip="As others see it" defaultValue="Ada" />
        <Input title="Secondary" variant="secondary" placeholder="Write here" />
        <Input title="Small" size="sm" placeholder="Write here" />
        <Input title="E-mail" leadingIcon={<Mail size={16} />} placeholder="you@example.com" />
        <Input
          title="Password"
          type="password"
          defaultValue="a long enough secret that runs under nothing"
          backIcon={<Eye />}
          backIconAriaLabel="Show"
        />
        <Input
          title="Folder"
          defaultValue="/home/ada/projects/analytical-engine"
          leadingIcon={<FolderOpen size={16} />}
          backIcon={<Eye />}
          backIconAriaLabel="Show"
          trailingButton={
            <Button size="xs" variant="secondary">
              Choose
            </Button>
          }
        />
      </div>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(240px,1fr))] items-start gap-6">
        <Textarea aria-label="Plain" placeholder="A plain text area" />
        <Textarea aria-label="Plain, disabled" placeholder="Disabled" disabled />
        {STATES.map((state) => (
          <Textarea
            key={state}
            variant="enhanced"
            title={state}
            state={state}
            placeholder="Write here"
            note="Shift+Enter begins a new line"
          />
        ))}
        <Textarea
          variant="enhanced"
          title="With icons"
          required
          tooltip="What the team should know"
          size="sm"
          leadingIcon={<Mail size={16} />}
          backIcon={<Eye />}
          backIconAriaLabel="Show"
          defaultValue={'A text of several lines\nthat runs on\nand on\nand on\nand on'}
        />
      </div>
    </>
  );
}
