/*
 * Lets the user enter or replace one credential, which goes to the cloud by its own button or the
 * Enter key and not with the rest of the form. The field shows the unsaved text if there is one,
 * else the saved text or a mask in its place. After a successful save the unsaved text is dropped
 * and the field returns to the mask.
 */
import { Eye, EyeOff, Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { type ConfigFieldProps, fieldLook } from './field-look.ts';

/**
 * Has a fixed length, so it doesn't reveal how long the saved text is. The same character is
 * removed from typed text, which keeps the mask out of a credential.
 */
const MASK = '•'.repeat(16);

/** A secret or other text that all of the user's automations share. */
export function CredentialField(props: ConfigFieldProps) {
  const { t } = useTranslation();
  const { name, property, disabled, check, onTouch, form } = props;
  const saved = form.saved.get(name)?.config_value;
  // Null means that nothing was typed, so the saved text or mask shows. An empty string means that
  // the user cleared the field, which then stays empty.
  const [typed, setTyped] = useState<string | null>(null);
  const [isShown, setIsShown] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  // Takes the place of the form's fault. That one judges the config, which holds no credentials,
  // and would call a saved required one missing.
  const fault = typed ? check(typed) : null;
  const savedText = isShown ? saved : MASK;
  const shown = typed ?? (saved === undefined ? '' : savedText);
  const VisibilityIcon = isShown ? EyeOff : Eye;
  const isSecret = property['ui:widget:type'] === 'secret';

  async function save(): Promise<void> {
    if (!typed) {
      toast.error(t('triggers.dynamic.enter-value'));
      return;
    }
    if (fault) {
      toast.error(fault);
      return;
    }
    setIsSaving(true);
    try {
      // Also waits for the saved entries to be reloaded, so that dropping the typed text uncovers
      // the new credential and not the previous one.
      await form.saveCredential(name, typed);
      // The user may have typed on.
      setTyped((now) => (now === typed ? null : now));
      setIsShown(false);
    } catch {
      // The user has been told, and the text stays in the field.
    } finally {
      setIsSaving(false);
    }
  }

  return (
    <Input
      {...fieldLook({ ...props, fault })}
      type={isSecret && !isShown ? 'password' : 'text'}
      autoComplete="off"
      spellCheck={false}
      value={shown}
      // Typing replaces the mask instead of adding to it.
      onFocus={({ target }) => typed === null && target.select()}
      onChange={({ target }) => setTyped(target.value.replaceAll('•', ''))}
      onBlur={onTouch}
      onEnter={() => void save()}
      backIcon={isSecret && <VisibilityIcon aria-hidden />}
      backIconAriaLabel={t(isShown ? 'connectors.hide-api-key' : 'connectors.show-api-key')}
      onBackIconClick={() => setIsShown(!isShown)}
      trailingButton={
        <Button
          type="button"
          size="xs"
          variant={saved === undefined ? 'primary' : 'outline'}
          disabled={disabled}
          isBusy={isSaving}
          onClick={() => void save()}
        >
          {saved === undefined && <Plus aria-hidden />}
          {t(saved === undefined ? 'triggers.dynamic.add' : 'triggers.dynamic.update')}
        </Button>
      }
    />
  );
}
