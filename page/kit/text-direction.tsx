import { Direction } from 'radix-ui';
import { type ReactNode, useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { i18n } from '#page/foundation/texts/translation.ts';
import { LocaleCode } from '#page/locales/languages.ts';

/** Lets the page, its menus and its dialogs run in the direction of the language shown. */
export function TextDirection({ children }: { children: ReactNode }) {
  useTranslation(undefined, { i18n });
  const { language } = i18n;
  // A language without texts of its own shows the English ones.
  const isTranslated =
    Object.keys(i18n.getResourceBundle(language, 'translation') ?? {}).length > 0;
  const shown = isTranslated ? language : LocaleCode.English;
  const direction = i18n.dir(shown);
  useLayoutEffect(() => {
    document.documentElement.lang = shown;
    document.documentElement.dir = direction;
  }, [shown, direction]);
  return <Direction.Provider dir={direction}>{children}</Direction.Provider>;
}
