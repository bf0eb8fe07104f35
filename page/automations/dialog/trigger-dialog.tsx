/*
 * Shows the dialog in which an automation is created or changed, and keeps its unsaved state.
 * TriggerForm owns the form data, and the parts below it hand their changes up, either as partial
 * data or as a function of the current form. On confirmation the form's own faults are checked
 * first, then those that the app settings have reported, and only then does saveTrigger run. A
 * successful save closes the dialog, unless the user has left it in the meantime; after a failure
 * it stays open with what was typed.
 */
import { CalendarClock, LayoutGrid } from 'lucide-react';
import { useCallback, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { joinList } from '#page/foundation/texts/formats.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { focusFirstFault } from '#page/kit/focus-first-fault.ts';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';
import type { ConfigFault } from '../config-form/config-checks.ts';
import { FoldedSection } from '../folded-section.tsx';
import { NumberInput } from '../number-input.tsx';
import { SchedulePicker } from '../schedule/schedule-picker.tsx';
import { useTriggerConfig } from '../trigger-queries.ts';
import { TriggerType } from '../trigger-records.ts';
import { AppSettings } from './app-settings.tsx';
import { type Creation, saveTrigger } from './save-trigger.ts';
import {
  type FormFault,
  MAX_NAME_LENGTH,
  MAX_PROMPT_LENGTH,
  type TriggerFormData,
  toTriggerFormData,
  validateTriggerForm,
} from './trigger-form.ts';

interface TriggerDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** Undefined for a new automation. */
  trigger?: CloudTrigger;
  /**
   * Called after `onOpenChange(false)`, and only for a new automation; a changed one just closes
   * the dialog.
   */
  onCreated: (trigger: CloudTrigger) => void;
}

/** Creates or changes an automation. */
export function TriggerDialog({ isOpen, onOpenChange, trigger, onCreated }: TriggerDialogProps) {
  const { t } = useTranslation();
  return (
    <Dialog open={isOpen} onOpenChange={onOpenChange}>
      <DialogContent
        overlayVariant="dimmed"
        aria-describedby={undefined}
        className="h-[90vh]"
        keepsInput
      >
        <DialogHeader title={t(`triggers.${trigger ? 'edit' : 'create'}-trigger-agent`)} />
        <TriggerForm
          trigger={trigger}
          onCancel={() => onOpenChange(false)}
          onSaved={(saved) => {
            onOpenChange(false);
            if (!trigger) onCreated(saved);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

interface TriggerFormProps {
  trigger?: CloudTrigger;
  onCancel: () => void;
  onSaved: (trigger: CloudTrigger) => void;
}

/**
 * Holds everything that belongs to one opening of the dialog. The refs keep what `save` needs but
 * the display doesn't, so changing them causes no render.
 */
function TriggerForm({ trigger, onCancel, onSaved }: TriggerFormProps) {
  const { t } = useTranslation();
  // Read only when the form is mounted. If `trigger` changes while it stays mounted, the fields
  // keep their values, so what the user has typed isn't overwritten.
  const [form, setForm] = useState(() => toTriggerFormData(trigger));
  const [fault, setFault] = useState<FormFault | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // The faults last reported by the app settings. `save` reads them from here, so it gets the
  // latest ones even if no render followed the report.
  const configFaults = useRef<ConfigFault[]>([]);
  // Has to outlive a failed save. If the answer to the first "Create" was lost, the next press
  // finds the automation through this object instead of making a second one.
  const creation = useRef<Creation>({});
  const fields = useRef<HTMLDivElement>(null);
  // Depends on the chosen type, so another type brings another schema. It is undefined until
  // loaded, which saveTrigger accepts.
  const { data: schema } = useTriggerConfig(form.type);
  const getLeavingSignal = useLeavingSignal();

  // Merges into the latest state rather than the rendered one, so two changes before the next
  // render are both kept. The empty dependency list keeps the function the same across renders.
  const change = useCallback((changed: Partial<TriggerFormData>) => {
    setForm((now) => ({ ...now, ...changed }));
  }, []);
  const noteFaults = useCallback((faults: ConfigFault[]) => {
    configFaults.current = faults;
  }, []);

  // Checks, then saves. Each fault ends the attempt before anything is sent, and the tests run in
  // order, so the user hears of one kind of fault at a time.
  async function save(): Promise<void> {
    // The inert section covers the fields but not the footer, so a second press during a save is
    // turned away here.
    if (isSaving) return;
    const found = validateTriggerForm(form);
    // Also clears the fault of the previous attempt when `found` is null. A missing name gets no
    // toast below, as its field shows a note.
    setFault(found);
    if (found) focusFirstFault(fields.current);
    if (found === 'prompt') toast.error(t('triggers.task-prompt-required'));
    if (found === 'app') {
      const field = t('triggers.app-trigger');
      toast.error(t('triggers.dynamic.validation.required', { field }));
    }
    if (found === 'schedule') toast.error(t('triggers.schedule-required-fields'));
    if (found === 'passed') toast.error(t('triggers.date-passed'));
    if (found) return;
    // These faults are kept apart from `fault` and don't mark a field here; their messages are
    // joined into a single toast.
    if (configFaults.current.length > 0) {
      const errors = joinList(configFaults.current.map(({ message }) => message));
      toast.error(t('triggers.dynamic.validation-failed', { errors }));
      return;
    }
    // Must be taken before the wait. Taken afterwards, it could belong to a later opening of the
    // dialog, and the late answer would close that one.
    const signal = getLeavingSignal();
    setIsSaving(true);
    const saved = await saveTrigger(form, schema, trigger, creation.current);
    // Runs after a failed request too, because saveTrigger then returns null instead of throwing.
    // The fields become usable again and the user can retry.
    setIsSaving(false);
    // The user may have closed the dialog meanwhile, and opened it for another automation.
    if (saved && !signal.aborted) onSaved(saved);
  }

  // The browser has cut off what was pasted.
  const isPromptFull = form.prompt.length >= MAX_PROMPT_LENGTH;
  // Shown as soon as the prompt reaches the limit, without an attempt to save. The note about a
  // missing prompt takes precedence.
  const fullNote = t('triggers.dynamic.validation.max-length', { max: MAX_PROMPT_LENGTH });
  const promptNote =
    fault === 'prompt' ? t('triggers.task-prompt-required') : isPromptFull ? fullNote : undefined;

  return (
    <>
      {/* What is typed during a save would be lost. */}
      <DialogContentSection ref={fields} inert={isSaving} className="flex flex-col gap-ds-16">
        <Input
          title={t('triggers.name')}
          placeholder={t('triggers.name-placeholder')}
          required
          autoFocus
          maxLength={MAX_NAME_LENGTH}
          value={form.name}
          state={fault === 'name' ? 'error' : undefined}
          note={fault === 'name' ? t('triggers.name-required') : undefined}
          onChange={({ target }) => {
            // Typing a name clears only the fault of the name; a fault of another field stays
            // until that field changes or the next save checks again.
            if (fault === 'name') setFault(null);
            change({ name: target.value });
          }}
        />
        <Textarea
          variant="enhanced"
          title={t('triggers.task-prompt')}
          placeholder={t('triggers.task-prompt-placeholder')}
          required
          maxLength={MAX_PROMPT_LENGTH}
          className="min-h-[100px]"
          value={form.prompt}
          state={fault === 'prompt' ? 'error' : undefined}
          note={promptNote}
          onChange={({ target }) => {
            if (fault === 'prompt') setFault(null);
            change({ prompt: target.value });
          }}
        />
        <StartSettings
          form={form}
          trigger={trigger}
          isSaving={isSaving}
          onChange={setForm}
          onFaults={noteFaults}
          showErrors={fault === 'schedule' || fault === 'passed'}
        />
        {form.type !== TriggerType.Schedule && <RunLimits form={form} onChange={change} />}
      </DialogContentSection>
      <DialogFooter
        showCancelButton={trigger !== undefined}
        cancelButtonText={t('triggers.cancel')}
        onCancel={onCancel}
        showConfirmButton
        confirmButtonText={t(
          trigger
            ? `triggers.${isSaving ? 'updating' : 'update'}`
            : `triggers.${isSaving ? 'creating' : 'create'}`,
        )}
        isBusy={isSaving}
        onConfirm={() => void save()}
      />
    </>
  );
}

interface StartSettingsProps {
  form: TriggerFormData;
  /**
   * Takes a function of the current form, unlike the partial data of RunLimits, so `setForm` can
   * be handed over directly.
   */
  onChange: (change: (form: TriggerFormData) => TriggerFormData) => void;
  onFaults: (faults: ConfigFault[]) => void;
  showErrors: boolean;
  trigger?: CloudTrigger;
  isSaving: boolean;
}

/** What starts the automation: the time, or another service. */
function StartSettings({ showErrors, ...settings }: StartSettingsProps) {
  const { t } = useTranslation();
  // `showErrors` is split off because only the schedule picker uses it; all the other props go on
  // to AppSettings unchanged.
  const { form, trigger, onChange, onFaults } = settings;

  function choose(startsBy: TriggerFormData['startsBy']): void {
    // Faults of the app settings would otherwise outlive the switch: `save` looks at them
    // whichever tab is open, so they would block a schedule that is in order.
    onFaults([]);
    // The type goes back to the schedule for either tab. With `startsBy` at "app" this means that
    // no app is chosen yet, which validation reports as the fault "app".
    onChange((now) => ({ ...now, startsBy, type: TriggerType.Schedule }));
  }
  return (
    <Tabs
      value={form.startsBy}
      onValueChange={(value) => choose(value as TriggerFormData['startsBy'])}
      className="flex flex-col gap-1.5"
    >
      <span className="font-bold text-ds-text-meta">{t('triggers.trigger-type')}</span>
      <TabsList aria-label={t('triggers.trigger-type')} className="w-full">
        <TabsTrigger value="schedule" disabled={trigger !== undefined} className="flex-1">
          <CalendarClock aria-hidden className="size-icon-md" />
          {t('triggers.schedule-trigger')}
        </TabsTrigger>
        <TabsTrigger value="app" disabled={trigger !== undefined} className="flex-1">
          <LayoutGrid aria-hidden className="size-icon-md" />
          {t('triggers.app-trigger')}
        </TabsTrigger>
      </TabsList>
      <TabsContent value="schedule">
        <SchedulePicker
          schedule={form.schedule}
          onChange={(schedule) => onChange((now) => ({ ...now, schedule }))}
          showErrors={showErrors}
        />
      </TabsContent>
      <TabsContent value="app">
        <AppSettings {...settings} />
      </TabsContent>
    </Tabs>
  );
}

interface RunLimitsProps {
  form: TriggerFormData;
  onChange: (change: Partial<TriggerFormData>) => void;
}

/**
 * Rendered only for types other than the schedule. A limit of 0 appears as an empty field, since
 * `0 || null` gives null.
 */
function RunLimits({ form, onChange }: RunLimitsProps) {
  const { t } = useTranslation();
  return (
    <FoldedSection title={t('triggers.execution-settings')}>
      <div className="flex gap-ds-12">
        <NumberInput
          min={0}
          title={t('triggers.max-per-hour')}
          placeholder={t('triggers.max-per-hour-placeholder')}
          value={form.maxPerHour || null}
          onChange={(maxPerHour) => onChange({ maxPerHour })}
        />
        <NumberInput
          min={0}
          title={t('triggers.max-per-day')}
          placeholder={t('triggers.max-per-day-placeholder')}
          value={form.maxPerDay || null}
          onChange={(maxPerDay) => onChange({ maxPerDay })}
        />
      </div>
    </FoldedSection>
  );
}
