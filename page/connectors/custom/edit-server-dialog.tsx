/*
 * Lets the user change a custom MCP server in a dialog that is open while the parent passes a
 * record. The outer component holds the busy state and mounts the form, which keeps its own draft
 * of the values and writes nothing until it is submitted. A remote server shows its address, any
 * other one its command, arguments and environment variables. After a successful save the dialog
 * asks to be closed and then reports the save; after a failure it stays open with the reason.
 */
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { Notice } from '#page/kit/components/notice.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  isRemoteConnector,
  type McpServerEditForm,
  saveCustomMcpServer,
  toEditForm,
} from './custom-servers.ts';

/**
 * The submit button is in the footer, outside the form element. This id ties the two together, so
 * both places must use the same one.
 */
const FORM_ID = 'edit-mcp-server';
/**
 * Fewest rows of the arguments field: one argument still gets 3 rows, five arguments get 5.
 */
const SHORTEST_LIST = 3;

interface EditMcpServerDialogProps {
  /** The dialog is open while this is set. */
  record: UserConnector | null;
  onClose: () => void;
  onSaved: () => void;
}

export function EditMcpServerDialog({ record, onClose, onSaved }: EditMcpServerDialogProps) {
  // Kept here and not in `EditForm`, because `onOpenChange` needs it too: the dialog must not
  // close during a save.
  const [isBusy, setIsBusy] = useState(false);
  // The key gives each record a form of its own. Without it, switching straight from one record to
  // another would keep the first one's draft. With a null record the form unmounts, which discards
  // unsaved changes.
  return (
    <Dialog open={record !== null} onOpenChange={(open) => !open && !isBusy && onClose()}>
      <DialogContent overlayVariant="dimmed" aria-describedby={undefined} keepsInput>
        {record && (
          <EditForm
            key={record.id}
            record={record}
            isBusy={isBusy}
            setIsBusy={setIsBusy}
            onClose={onClose}
            onSaved={() => {
              onClose();
              onSaved();
            }}
          />
        )}
      </DialogContent>
    </Dialog>
  );
}

interface EditFormProps {
  record: UserConnector;
  isBusy: boolean;
  setIsBusy: (isBusy: boolean) => void;
  onClose: () => void;
  onSaved: () => void;
}

function EditForm({ record, isBusy, setIsBusy, onClose, onSaved }: EditFormProps) {
  const { t } = useTranslation();
  // Read from the record just once, when the form mounts. A newer version of the same record that
  // arrives later doesn't overwrite what the user has typed.
  const [form, setForm] = useState(() => toEditForm(record));
  const [error, setError] = useState<string>();
  // Merges into the draft of the current render, so two calls within one event would lose the
  // first part. Pass fields that change together in a single call.
  const change = (part: Partial<McpServerEditForm>) => setForm({ ...form, ...part });

  async function save(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    setIsBusy(true);
    setError(undefined);
    try {
      await answerInTime(saveCustomMcpServer(form, record));
      toast.success(t('connectors.updated'));
      onSaved();
    } catch (thrown) {
      // Shown inside the form, where the draft is still intact, so the user can correct it and
      // save again.
      setError(reasonOf(thrown, t('connectors.save-failed')));
    } finally {
      // Needed after success as well: the state belongs to the outer component, which outlives
      // this form. Left set, it would lock the dialog for the next record.
      setIsBusy(false);
    }
  }

  // The name is shown but can't be edited. For a remote server, `required` alone would accept an
  // address of nothing but spaces, so the save button also checks the trimmed text. Fields turn
  // read-only during a save, which keeps the draft equal to what was sent.
  return (
    <>
      <DialogHeader title={t('setting.edit-mcp-config')} />
      <DialogContentSection>
        <form
          id={FORM_ID}
          className="flex flex-col gap-ds-16"
          onSubmit={(event) => void save(event)}
        >
          <Input title={t('setting.name')} value={form.mcp_name} disabled readOnly />
          <Input
            title={t('setting.description')}
            value={form.mcp_desc}
            readOnly={isBusy}
            onChange={({ target }) => change({ mcp_desc: target.value })}
          />
          {isRemoteConnector(record) ? (
            <Input
              title={t('connectors.remote-url')}
              placeholder="https://example.com/mcp"
              required
              value={form.server_url}
              readOnly={isBusy}
              onChange={({ target }) => change({ server_url: target.value })}
            />
          ) : (
            <LocalFields form={form} change={change} isBusy={isBusy} />
          )}
          {error && <Notice tone="error">{error}</Notice>}
        </form>
      </DialogContentSection>
      <DialogFooter>
        <Button variant="outline" size="sm" disabled={isBusy} onClick={onClose}>
          {t('setting.cancel')}
        </Button>
        <Button
          type="submit"
          form={FORM_ID}
          size="sm"
          disabled={isRemoteConnector(record) && !form.server_url.trim()}
          isBusy={isBusy}
        >
          {t('setting.save')}
        </Button>
      </DialogFooter>
    </>
  );
}

interface LocalFieldsProps {
  form: McpServerEditForm;
  change: (part: Partial<McpServerEditForm>) => void;
  isBusy: boolean;
}

function LocalFields({ form, change, isBusy }: LocalFieldsProps) {
  const { t } = useTranslation();
  // Only the values can be edited: a name serves as key and title of its input, and no variable
  // can be added or removed here. Without variables the whole group is left out.
  const variables = Object.entries(form.env);
  // Each line of the text area is one argument, so an argument with spaces needs no quotes. Empty
  // lines stay in the draft, or a new line couldn't be started: "a" followed by a line break
  // becomes ['a', '']. An emptied field gives [''], not an empty list.
  return (
    <>
      <Input
        title={t('setting.command')}
        value={form.command}
        readOnly={isBusy}
        onChange={({ target }) => change({ command: target.value })}
      />
      <Textarea
        variant="enhanced"
        title={t('setting.args-one-per-line')}
        rows={Math.max(SHORTEST_LIST, form.argsArr.length)}
        value={form.argsArr.join('\n')}
        readOnly={isBusy}
        onChange={({ target }) => change({ argsArr: target.value.split(/\r?\n/) })}
      />
      {variables.length > 0 && (
        <fieldset className="flex flex-col gap-ds-12">
          <legend className="mb-ds-8 font-bold text-ds-ink-default-default text-ds-text-meta">
            {t('connectors.env-key-value')}
          </legend>
          {variables.map(([name, value]) => (
            <SecretInput
              key={name}
              title={name}
              placeholder={t('connectors.value-placeholder')}
              value={value}
              readOnly={isBusy}
              onChange={({ target }) => change({ env: { ...form.env, [name]: target.value } })}
            />
          ))}
        </fieldset>
      )}
    </>
  );
}
