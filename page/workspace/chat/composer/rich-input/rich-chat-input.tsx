import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { isCompositionKey } from '#page/kit/components/composition.ts';
import { focusIfUnused } from '#page/kit/focus-at-end.ts';
import { markScrolling, QUIET_SCROLLBAR_CLASS } from '#page/kit/quiet-scrollbar.ts';
import { type Mentions, normalizeRichUrl } from '#page/kit/rich-text.ts';
import { Placeholder, usePlaceholder } from './placeholder.tsx';
import { type ReportChange, RichTextField } from './rich-text-field.ts';

declare global {
  /** Returns what was typed before there was a field for it. `index.html` collects it. */
  var takeEarlyText: (() => string) | undefined;
}

export interface RichChatInputProps {
  /** Receives the editable element. */
  ref?: Ref<HTMLDivElement>;
  value: string;
  /** The skills and connectors that are shown as such. */
  mentions?: Mentions;
  onChange?: ReportChange;
  /** Without it, Enter begins a new line, as Shift+Enter always does. */
  onEnter?(): void;
  onPasteFiles?(files: File[]): void;
  disabled?: boolean;
  /** Without one, examples are shown in turn. */
  placeholder?: string;
  className?: string;
}

const NO_MENTIONS: Mentions = new Set();

/** A plain text field that highlights skills, connectors and links. */
export function RichChatInput({
  ref,
  value,
  mentions = NO_MENTIONS,
  onChange,
  onEnter,
  onPasteFiles,
  disabled = false,
  placeholder,
  className,
}: RichChatInputProps) {
  const element = useRef<HTMLDivElement>(null);
  const field = useRef<RichTextField>(null);
  const [isComposing, setIsComposing] = useState(false);
  const hint = usePlaceholder({ placeholder, isShown: !value && !isComposing });
  useImperativeHandle(ref, () => element.current as HTMLDivElement);

  const reportChange = useEffectEvent<ReportChange>((...change) => onChange?.(...change));
  useLayoutEffect(() => {
    if (!element.current) return;
    const created = new RichTextField(element.current, reportChange);
    field.current = created;
    // The user may open another session at any moment.
    return () => created.endComposition();
  }, []);
  useLayoutEffect(() => field.current?.showMentions(mentions), [mentions]);
  useLayoutEffect(() => field.current?.showValue(value), [value]);
  useForeignEdits(element, field);
  // After a start, and when the field in which the first message was written has gone.
  useLayoutEffect(() => {
    if (disabled) return;
    const text = globalThis.takeEarlyText?.();
    focusIfUnused(element.current);
    if (text && document.activeElement === element.current) field.current?.insert(text);
  }, [disabled]);

  function handleKey(event: KeyboardEvent) {
    if (disabled || isCompositionKey(event) || !field.current) return;
    if (event.key === 'Enter' && !event.shiftKey && onEnter) onEnter();
    else if (!isHandledByField(event, field.current)) return;
    event.preventDefault();
  }

  function paste(event: ClipboardEvent) {
    event.preventDefault();
    const { items } = event.clipboardData;
    const files = [...items].map((item) => item.getAsFile()).filter((file) => file !== null);
    const text = event.clipboardData.getData('text/plain');
    if (files.length > 0) onPasteFiles?.(files);
    if (text) field.current?.insert(text.replace(/\r\n?/g, '\n'));
  }

  return (
    <div className={joinClassNames('relative', className)}>
      {/* biome-ignore lint/a11y/useSemanticElements: no text area shows chips. */}
      <div
        ref={element}
        role="textbox"
        // As long as nothing is written, the caret stands where the placeholder begins.
        dir={value ? 'auto' : undefined}
        aria-multiline
        aria-label={hint.name}
        aria-placeholder={hint.text}
        aria-disabled={disabled || undefined}
        tabIndex={disabled ? -1 : 0}
        contentEditable={!disabled}
        spellCheck
        className={joinClassNames(
          // Makes the browser drop formatting and paragraphs, which plain text can't represent.
          '[-webkit-user-modify:read-write-plaintext-only]',
          QUIET_SCROLLBAR_CLASS,
          'max-h-[200px] min-h-10 w-full overflow-y-auto whitespace-pre-wrap break-words text-ds-text-body-large outline-none',
          disabled && 'cursor-not-allowed opacity-60 [-webkit-user-modify:read-only]',
        )}
        onInput={() => field.current?.readInput()}
        onKeyDown={handleKey}
        onPaste={paste}
        onMouseDown={(event) => linkAt(event) && event.preventDefault()}
        onClick={openLink}
        onAuxClick={openLink}
        onScroll={markScrolling}
        onCompositionStart={() => {
          field.current?.startComposition();
          setIsComposing(true);
        }}
        onCompositionEnd={() => {
          setIsComposing(false);
          field.current?.endComposition();
        }}
      />
      <Placeholder text={hint.text} />
    </div>
  );
}

function isHandledByField(event: KeyboardEvent, field: RichTextField): boolean {
  const { key, altKey, shiftKey, ctrlKey, metaKey } = event;
  if (key === 'Backspace') return field.deleteChip('backward');
  if (key === 'Delete') return field.deleteChip('forward');
  if (altKey || ctrlKey === metaKey) return false;
  const letter = key.toLowerCase();
  if (letter === 'z' && !shiftKey) field.undo();
  else if (letter === 'z' || (letter === 'y' && ctrlKey)) field.redo();
  else return false;
  return true;
}

/** Handles edits that come without a key event, and that the browser would get wrong. */
function useForeignEdits(
  element: React.RefObject<HTMLElement | null>,
  field: React.RefObject<RichTextField | null>,
) {
  useEffect(() => {
    function takeOver(event: InputEvent) {
      const { inputType, data } = event;
      // From the Edit menu.
      if (inputType === 'historyUndo') field.current?.undo();
      else if (inputType === 'historyRedo') field.current?.redo();
      // Dictated, or from a program that writes out abbreviations: the lines would become one.
      else if (inputType === 'insertText' && data?.includes('\n')) field.current?.insert(data);
      else return field.current?.beforeInput();
      event.preventDefault();
    }
    const edited = element.current;
    // React's `onBeforeInput` only reports inserted text.
    edited?.addEventListener('beforeinput', takeOver);
    return () => edited?.removeEventListener('beforeinput', takeOver);
  }, [element, field]);
}

/** The link that is pressed. The right button has a menu of its own. */
function linkAt({ target, button }: MouseEvent) {
  return button !== 2 && target instanceof Element ? target.closest('[data-rich-url]') : null;
}

function openLink(event: MouseEvent) {
  const link = linkAt(event);
  if (!link) return;
  event.preventDefault();
  const address = normalizeRichUrl(link.getAttribute('href') ?? '');
  if (address) window.open(address, '_blank', 'noopener,noreferrer');
}
