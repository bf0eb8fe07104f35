import { Direction } from 'radix-ui';
import { type ReactNode, useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { i18n, languageOfTexts } from '#page/foundation/texts/translation.ts';

/** Lets the page, its menus and its dialogs run in the direction of the language shown. */
export function TextDirection({ children }: { children: ReactNode }) {
  useTranslation();
  const language = languageOfTexts();
  const direction = i18n.dir(language);
  useLayoutEffect(() => {
    document.documentElement.lang = language;
    document.documentElement.dir = direction;
  }, [language, direction]);
  return <Direction.Provider dir={direction}>{children}</Direction.Provider>;
}
