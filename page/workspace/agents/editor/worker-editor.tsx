/*
 * Shows a dialog in which a worker is created or edited, and which can switch to setting up an
 * integration and back. The form's state sits in the outermost component, above the switch and the
 * dialog's content, so it outlasts both. Changes come up as partial forms and are merged there.
 * Saving checks the name, builds a draft from the form and the model options, and closes the
 * dialog only once the draft has been stored.
 */
import { type ComponentProps, lazy, Suspense, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type BuiltInConnector, loadBuiltInProfile } from '#page/connectors/index.ts';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { type AvailableTools, useAvailableTools } from './available-tools.ts';
import { ModelSection } from './model-section.tsx';
import { findNameFault, type NameFault, saveWorker } from './save-worker.ts';
import { ToolSelect } from './tool-select.tsx';
import { integrationTool, withTool } from './tool-selection.ts';
import { useModelOptions } from './use-model-options.ts';
import { draftOf, formOf, lacksOwnModel, shownModel, type WorkerForm } from './worker-form.ts';

/**
 * React's lazy expects a default export, so the named one is wrapped as such.
 */
const BuiltInProfile = lazy(() =>
  loadBuiltInProfile().then((module) => ({ default: module.BuiltInProfile })),
);

interface Props {
  open: boolean;
  onOpenChange(open: boolean): void;
  /** Undefined for a new worker. */
  worker?: OwnWorker;
}

/** Describes a worker of the user's own. What was typed is there again until it is saved or cancelled. */
export default function WorkerEditor({ open, onOpenChange, worker }: Props) {
  const [form, setForm] = useState(() => formOf(worker));
  // A ref, since only the event handlers read it and a change needs no new render.
  const isInstalling = useRef(false);

  // For saving and cancelling, which both drop what was typed. Closing in another way only calls
  // onOpenChange, which keeps the form.
  function finish(): void {
    onOpenChange(false);
    setForm(formOf(worker));
  }
  /** A sign-in may be under way, which a click beside the dialog must not end. */
  const stayInSetUp = (event: Event) => isInstalling.current && event.preventDefault();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        overlayVariant="dimmed"
        aria-describedby={undefined}
        // The view of the team, if it is open below, may have taken the focus back from the name.
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          (event.currentTarget as HTMLElement).querySelector('input')?.focus();
        }}
        onInteractOutside={stayInSetUp}
        onEscapeKeyDown={stayInSetUp}
      >
        <Views
          form={form}
          worker={worker}
          onChange={(change) => setForm((now) => ({ ...now, ...change }))}
          onInstalling={(isBusy) => {
            isInstalling.current = isBusy;
          }}
          onLeave={() => onOpenChange(false)}
          onFinished={finish}
        />
      </DialogContent>
    </Dialog>
  );
}

/**
 * Views makes the available tools itself and hands them to the editor, so its caller can't pass
 * them.
 */
interface ViewsProps extends Omit<EditorProps, 'available'> {
  onInstalling(isBusy: boolean): void;
}

/** The worker, or the integration that is being set up for it. */
function Views({ onInstalling, ...editor }: ViewsProps) {
  const [connector, setConnector] = useState<BuiltInConnector | null>(null);
  // The hook gets the setter, through which it can open the set-up of a connector. It is called
  // here, not in Editor, so that its state survives while Editor is unmounted.
  const available = useAvailableTools(setConnector);
  if (!connector) return <Editor {...editor} available={available} />;

  const { form, onChange } = editor;
  function goBack(): void {
    // The set-up is unmounted next and may not report its own end. Left at true, the flag would
    // keep Escape and outside clicks from closing the editor.
    onInstalling(false);
    setConnector(null);
  }
  return (
    <SetUp
      connector={connector}
      onBack={goBack}
      onInstalling={onInstalling}
      onInstalled={() => {
        void available.fetchInstalled();
        // Selects the new integration right away, without waiting for the refreshed list. If it
        // was selected before, withTool leaves the tools as they are.
        onChange({ tools: withTool(form.tools, integrationTool(connector)) });
        goBack();
      }}
    />
  );
}

interface SetUpProps {
  connector: BuiltInConnector;
  onBack(): void;
  onInstalling(isBusy: boolean): void;
  onInstalled(): void;
}

function SetUp({ connector, onBack, ...events }: SetUpProps) {
  const { t } = useTranslation();
  return (
    <>
      <EditorHeader
        title={t('workforce.configure-mcp-server')}
        showBackButton
        onBackClick={onBack}
      />
      <DialogContentSection>
        <Suspense>
          <BuiltInProfile item={connector} {...events} />
        </Suspense>
      </DialogContentSection>
    </>
  );
}

interface EditorProps {
  form: WorkerForm;
  worker?: OwnWorker;
  onChange(change: Partial<WorkerForm>): void;
  available: AvailableTools;
  onLeave(): void;
  onFinished(): void;
}

function Editor({ form, worker, onChange, available, onLeave, onFinished }: EditorProps) {
  const { t } = useTranslation();
  const workers = useWorkerList();
  const { options, areOwnKnown } = useModelOptions();
  // For a worker saved with provider 7 and no new choice, this is the option of provider 7, or the
  // custom platform without an option if neither list has it.
  const model = shownModel(form, options, worker);
  // In that last case it is false while the lists load, and a save keeps the id 7. Once they are
  // known it turns true and blocks saving.
  const isModelMissing = lacksOwnModel(form, options, areOwnKnown, worker);
  const [fault, setFault] = useState<NameFault | null>(null);
  const nameField = useRef<HTMLInputElement>(null);
  const [isSaving, setIsSaving] = useState(false);

  async function save(): Promise<void> {
    // Enter in the name field gets here too, past the disabled button, so both conditions are
    // checked again.
    if (isSaving || isModelMissing) return;
    // An edited worker may keep its name, so it isn't compared with itself. For a new one the type
    // is undefined, which leaves all workers in.
    const others = workers.filter(({ type }) => type !== worker?.type);
    const found = findNameFault(form.name, others);
    setFault(found);
    if (found) return nameField.current?.focus();
    setIsSaving(true);
    try {
      await saveWorker(draftOf(form, options, worker), worker);
      // Skipped if saveWorker throws, so the dialog stays open with the form as it was, and the
      // finally block makes it usable again.
      onFinished();
    } finally {
      setIsSaving(false);
    }
  }

  return (
    <>
      <EditorHeader title={t('workforce.add-your-agent')} />
      {/* What is typed during a save would be lost. */}
      <DialogContentSection inert={isSaving} className="flex flex-col gap-ds-16">
        <Input
          title={t('layout.name-your-agent')}
          ref={nameField}
          placeholder={t('layout.add-an-agent-name')}
          autoFocus
          required
          state={fault ? 'error' : undefined}
          note={fault ? t(fault) : undefined}
          value={form.name}
          onChange={({ target }) => {
            // The fault belongs to the name that was last checked, so it goes with the first
            // change and the next save looks again.
            setFault(null);
            onChange({ name: target.value });
          }}
          onEnter={() => void save()}
        />
        <Textarea
          variant="enhanced"
          title={t('workforce.description-optional')}
          placeholder={t('layout.im-an-agent-specially-designed-for')}
          value={form.description}
          onChange={({ target }) => onChange({ description: target.value })}
        />
        <ToolSelect
          tools={form.tools}
          onChange={(tools) => onChange({ tools })}
          available={available}
          onLeave={onLeave}
        />
        <ModelSection
          isOn={form.hasOwnModel}
          shown={model}
          options={options[model.platform]}
          onChange={onChange}
        />
      </DialogContentSection>
      <DialogFooter
        showCancelButton
        showConfirmButton
        cancelButtonText={t('workforce.cancel')}
        confirmButtonText={t('workforce.save-changes')}
        confirmButtonDisabled={isModelMissing}
        isBusy={isSaving}
        onCancel={onFinished}
        onConfirm={() => void save()}
      />
    </>
  );
}

function EditorHeader(props: ComponentProps<typeof DialogHeader>) {
  const { t } = useTranslation();
  return (
    <DialogHeader
      {...props}
      showTooltip
      tooltip={t('layout.configure-your-mcp-worker-node-here')}
    />
  );
}
