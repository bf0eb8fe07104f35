/*
 * Shows a dialog for the editor held in the `editing` store, with the templates or the form
 * between a header and a footer. An editor in the store opens the panel, and its absence lets the
 * panel fade out. The editor's `index` tells a new entry from an existing one, and its `step`
 * chooses between picker and form. Changes, saving, removal and closing all go through the
 * `editing` object, so the panel keeps no copy of the entry.
 */
import { ArrowLeft, X } from 'lucide-react';
import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames, PADDED_SCROLL_CLASS } from '#page/kit/components/class-names.ts';
import { useFocusReturnIfFree } from '#page/kit/components/focus-return.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { isResourceEditorValid, type ResourceEditor } from './resource-editor.ts';
import { ResourceForm } from './resource-form.tsx';
import { canPick, ResourcePicker } from './resource-picker.tsx';
import { FailureLine, saveStateWord } from './status-rows.tsx';

/**
 * The control points of a cubic Bézier curve with a quick start and a long, slow end. `as const`
 * keeps it a tuple of four, as a plain array of numbers wouldn't fit the type of `ease`.
 */
const SETTLING = [0.32, 0.72, 0, 1] as const;

/**
 * Holds keys and not texts, since `t` is available only during rendering. `as const` keeps the
 * exact keys in the type instead of widening them to strings.
 */
const KIND_TEXTS = {
  environment: 'layout.workspace-resource-environment-variable',
  instruction: 'layout.workspace-resource-instruction',
  context: 'layout.workspace-resource-context',
  agent: 'layout.workspace-resource-agent',
  skill: 'layout.workspace-resource-skill',
  connector: 'layout.workspace-resource-connector',
  mcp: 'layout.workspace-resource-mcp-server',
} as const;

/** The panel in which the user adds or edits an entry of the profile. */
export function ResourcePanel({ editing }: { editing: ProfileEditing }) {
  // When the editor goes, AnimatePresence keeps the last OpenPanel mounted until its exit
  // animation has ended. The key of the panel is constant, so a switch from one entry to another
  // reuses it and replaces only the content keyed by `place`.
  const editor = useStore(editing.store, (state) => state.editor);
  return (
    // Takes no room, and stays in view while the page scrolls.
    <div className="sticky top-14 z-10 -mb-6 h-0">
      <AnimatePresence>
        {editor && <OpenPanel key="panel" editor={editor} editing={editing} />}
      </AnimatePresence>
    </div>
  );
}

interface OpenPanelProps {
  editor: ResourceEditor;
  editing: ProfileEditing;
}

function OpenPanel({ editor, editing }: OpenPanelProps) {
  const { t } = useTranslation();
  const isMotionReduced = useReducedMotionPreference();
  const returnFocus = useFocusReturnIfFree();
  const isPresent = useIsPresent();
  const panel = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const { kind, index, step } = editor;
  // Compared with null, because 0 is the index of the first existing entry.
  const isNew = index === null;
  const resourceName = t(KIND_TEXTS[kind]);
  const title = t(`layout.workspace-resource-${isNew ? 'add' : 'edit'}-title`, { resourceName });
  // Stands for what the panel shows, and drives both the focus effect and the key of the animated
  // content. The forms in resource-form.tsx replace only the item while the user types, so the
  // place stays the same and the cursor isn't moved. Going from 'picker' to 'editor' changes it,
  // which mounts new content and focuses its first control.
  const place = `${editor.id} ${step}`;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that the panel shows something else.
  useEffect(() => {
    // Takes the first match in page order, so it is a template button in the picker and usually a
    // field in a form. `preventScroll` keeps the browser from scrolling to the control while the
    // panel still slides in.
    body.current?.querySelector<HTMLElement>('input, textarea, button')?.focus({
      preventScroll: true,
    });
  }, [place]);

  // Once the panel has faded out, the focus would be nowhere.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the function from the opening is the right one.
  useEffect(() => {
    // The effect also runs on opening, when there is nothing to give back. `isPresent` turns false
    // as the exit animation starts, while the panel is still mounted.
    if (isPresent) return;
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLElement)) return;
    // Takes the focus away only if it is inside the panel, so a control outside it isn't blurred.
    // This comes before `returnFocus`, so that the focus has already left the fading panel when
    // that runs.
    if (panel.current?.contains(activeElement)) activeElement.blur();
    returnFocus();
  }, [isPresent]);

  useEffect(() => {
    // Listens on the window, so handlers further inside get the key first and can claim it with
    // `preventDefault`. While an input method composes text, Escape belongs to that. The key calls
    // `close`, whereas the header and Cancel buttons call `finish`.
    const closeByKey = (event: KeyboardEvent) => {
      // Open lists handle the key themselves.
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) editing.close();
    };
    window.addEventListener('keydown', closeByKey);
    return () => window.removeEventListener('keydown', closeByKey);
  }, [editing]);

  // With reduced motion the panel stays in place and only fades. Otherwise the percentage refers
  // to the panel's own width.
  const shift = isMotionReduced ? 0 : `${readingShift(8)}%`;
  // Opening takes 0.24 seconds, and `exit` overrides this with 0.18. With reduced motion both take
  // 0.12.
  const fading = { ease: SETTLING, duration: isMotionReduced ? 0.12 : 0.24 };
  return (
    <motion.div
      ref={panel}
      role="dialog"
      aria-label={title}
      initial={{ opacity: 0, x: shift }}
      animate={{ opacity: 1, x: 0, transition: fading }}
      exit={{
        opacity: 0,
        x: shift,
        transition: { ...fading, duration: isMotionReduced ? 0.12 : 0.18 },
      }}
      className="@3xl:w-1/2 @3xl:min-w-[420px] absolute end-0 top-0 flex h-[calc(100dvh-10.5rem)] min-h-80 w-full flex-col overflow-hidden rounded-dialog border border-ds-hairline-default-default bg-ds-neutral-subtle-default shadow-dialog"
    >
      <header className="flex items-start gap-ds-8 p-ds-16 pb-ds-8">
        {isNew && step === 'editor' && canPick(kind) && (
          <IconButton
            label={t('layout.back')}
            onClick={() => editing.type({ ...editor, step: 'picker' })}
          >
            <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
          </IconButton>
        )}
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold text-ds-text-title">{title}</h2>
          <p className="text-ds-ink-muted-default">
            {!isNew && t('layout.workspace-resource-autosave-description')}
            {isNew &&
              t(
                step === 'picker'
                  ? 'layout.workspace-resource-choose-type-description'
                  : 'layout.workspace-resource-configure-before-adding-description',
                { resourceName },
              )}
          </p>
        </div>
        <IconButton label={t('layout.workspace-resource-close-editor')} onClick={editing.finish}>
          <X aria-hidden />
        </IconButton>
      </header>
      <FailureLine editing={editing} className="mx-ds-16" />
      <form
        className="flex min-h-0 flex-1 flex-col"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page, which would
          // drop the state of the app.
          event.preventDefault();
          editing.save();
        }}
      >
        <div ref={body} className={joinClassNames('min-h-0 flex-1', PADDED_SCROLL_CLASS)}>
          <motion.div
            key={place}
            initial={{
              opacity: 0,
              x: isMotionReduced || !isNew ? 0 : `${readingShift(step === 'picker' ? -2 : 2)}%`,
            }}
            animate={{ opacity: 1, x: 0 }}
            transition={{ duration: isMotionReduced ? 0.12 : 0.18, ease: SETTLING }}
            className="flex flex-col gap-ds-16"
          >
            {step === 'picker' ? (
              <ResourcePicker editor={editor} onChange={editing.type} />
            ) : (
              <ResourceForm editor={editor} editing={editing} />
            )}
          </motion.div>
        </div>
        <PanelFooter editor={editor} editing={editing} resourceName={resourceName} />
      </form>
    </motion.div>
  );
}

function PanelFooter({ editor, editing, resourceName }: OpenPanelProps & { resourceName: string }) {
  const { t } = useTranslation();
  const { kind, index } = editor;
  const saveState = useStore(editing.draft.store, (state) => state.saveState);
  // Depends on the document as well as the editor, so the Save button can change while the entry
  // stays as it is. With no document nothing can be saved. The disabled submit button also stops
  // Enter in a text field from submitting the form.
  const isValid = useStore(
    editing.draft.store,
    ({ document }) => document !== null && isResourceEditorValid(editor, document),
  );
  // Only an entry with an index can be deleted. A new one reads as not yet added, whatever the
  // save state of the draft is. Delete and Cancel need `type="button"`, as a button in a form
  // submits it by default.
  return (
    <footer className="flex flex-wrap items-center gap-ds-8 border-ds-hairline-subtle-default border-t p-ds-16">
      {index !== null && (
        <Button
          type="button"
          variant="ghost"
          tone="error"
          size="sm"
          aria-label={t('layout.workspace-resource-delete-label', { resourceName })}
          onClick={() => editing.remove(kind, index)}
        >
          {t('layout.delete')}
        </Button>
      )}
      <Button
        type="button"
        variant="outline"
        size="sm"
        className="ms-auto"
        onClick={editing.finish}
      >
        {t('layout.cancel')}
      </Button>
      <Button type="submit" size="sm" disabled={!isValid}>
        {t('layout.save')}
      </Button>
      <p role="status" className="w-full text-end text-ds-ink-muted-default text-ds-text-meta">
        {t(
          `layout.workspace-resource-${index === null ? 'not-yet-added' : saveStateWord(saveState)}`,
        )}
      </p>
    </footer>
  );
}
