/*
 * Wraps Input with a button that switches between masked and plain text.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Input, type InputProps } from '#page/kit/components/input.tsx';

/** A field for a key, masked until the user wants to see it. */
export function SecretInput(properties: InputProps) {
  const { t } = useTranslation();
  const [isShown, setIsShown] = useState(false);
  const Icon = isShown ? EyeOff : Eye;
  // What stands before the spread is a default that callers may override. What follows it wins, so
  // a type passed in can't unmask the key.
  return (
    <Input
      autoComplete="off"
      spellCheck={false}
      {...properties}
      type={isShown ? 'text' : 'password'}
      backIcon={<Icon aria-hidden />}
      backIconAriaLabel={t(isShown ? 'connectors.hide-api-key' : 'connectors.show-api-key')}
      onBackIconClick={() => setIsShown(!isShown)}
    />
  );
}
