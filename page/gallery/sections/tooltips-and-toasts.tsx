/*
 * Renders a gallery section with three rows: buttons that carry tooltips, keycaps alone and inside
 * buttons, and buttons that raise toasts. Everything sits within one TooltipProvider. The toast
 * buttons call `toast` directly from their click handlers, and the one Toaster at the end is where
 * the messages appear, so without it the clicks would show nothing.
 */
import { Button } from '#page/kit/components/button.tsx';
import { Keycap } from '#page/kit/components/keycap.tsx';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { Toaster, toast } from '#page/kit/components/toaster.tsx';
import { TooltipProvider, TooltipSimple } from '#page/kit/components/tooltip.tsx';

/**
 * `as const` keeps the literal types, so that each entry is accepted as the `variant` of a
 * tooltip; plain strings would not type-check there. The same string is the key, the button's
 * label and part of the tooltip's text.
 */
const VARIANTS = ['default', 'delayed', 'instant'] as const;
const SIDES = ['top', 'right', 'bottom', 'left'] as const;
/**
 * Each entry doubles as a method name: 'success' leads to toast['success'](…), so an entry without
 * a method of that name on `toast` fails to compile.
 */
const TOASTS = ['success', 'error', 'info', 'warning', 'loading'] as const;

/**
 * Takes no props and holds no state, so every case has to be written out here. That includes the
 * tooltip with `enabled` set to false, whose content should never appear, and the toast with two
 * actions, whose handlers are empty.
 */
export default function TooltipsAndToasts() {
  return (
    <TooltipProvider>
      <div className="flex flex-wrap items-center gap-3">
        {VARIANTS.map((variant) => (
          <TooltipSimple key={variant} variant={variant} content={`Opens ${variant}`}>
            <Button variant="outline">{variant}</Button>
          </TooltipSimple>
        ))}
        {SIDES.map((side) => (
          <TooltipSimple key={side} side={side} content={`On the ${side}`}>
            <Button variant="ghost">{side}</Button>
          </TooltipSimple>
        ))}
        <TooltipSimple enabled={false} content="Never seen">
          <Button variant="outline">Without tooltip</Button>
        </TooltipSimple>
        <TooltipSimple content={<ShortcutTooltipContent label="Home" shortcutId="navigate-home" />}>
          <Button variant="outline">Shortcut</Button>
        </TooltipSimple>
        <TooltipSimple
          content={
            <ShortcutTooltipContent
              label="New terminal"
              shortcutId="open-preview-terminal"
              description="Runs in the folder of this session, beside what the agents do."
            />
          }
        >
          <Button variant="outline">Described</Button>
        </TooltipSimple>
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Keycap>K</Keycap>
        <Keycap>⌘⇧H</Keycap>
        <Keycap>Ctrl+Shift+H</Keycap>
        <Keycap size="compact">Enter</Keycap>
        <Button>
          Send <Keycap appearance="button">Enter</Keycap>
        </Button>
        <Button size="sm">
          Allow
          <Keycap appearance="button" size="compact">
            ⏎
          </Keycap>
        </Button>
      </div>
      <div className="flex flex-wrap items-center gap-3">
        {TOASTS.map((kind) => (
          <Button
            key={kind}
            variant="secondary"
            onClick={() => toast[kind]('The report is ready', { description: 'Three files' })}
          >
            {kind}
          </Button>
        ))}
        <Button
          variant="secondary"
          onClick={() =>
            toast('Session archived', {
              action: { label: 'Undo', onClick() {} },
              cancel: { label: 'Close', onClick() {} },
            })
          }
        >
          With actions
        </Button>
      </div>
      <Toaster />
    </TooltipProvider>
  );
}
