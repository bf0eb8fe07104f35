/*
 * Renders an input that starts out masked, with a back icon that switches the text between masked
 * and readable; field type, icon and icon label all follow one flag, so they change together.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Input, type InputProps } from './input.tsx';

/** A field whose text is hidden until the user wants to see it. */
export function SecretInput(props: InputProps) {
  const { t } = useTranslation();
  const [isShown, setIsShown] = useState(false);
  // What stands before the spread is a default that callers may replace; what stands after it
  // can't be overridden.
  return (
    <Input
      autoComplete="off"
      spellCheck={false}
      {...props}
      type={isShown ? 'text' : 'password'}
      backIcon={isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
      backIconAriaLabel={t(isShown ? 'connectors.hide-api-key' : 'connectors.show-api-key')}
      onBackIconClick={() => setIsShown(!isShown)}
    />
  );
}
