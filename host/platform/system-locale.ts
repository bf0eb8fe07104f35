/** The user's language as a BCP 47 tag, such as "de-AT". */
export function systemLocale(): string {
  if (process.platform !== 'linux') return Intl.DateTimeFormat().resolvedOptions().locale;
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  const locale = LC_ALL || LC_MESSAGES || LANG || 'C';
  // No language was chosen, and programs don't look at `LANGUAGE` either.
  if (locale === 'C' || locale === 'POSIX') return 'en-US';
  // A list such as "de_AT:de", from the user's settings.
  const favourite = LANGUAGE?.split(':').find(Boolean);
  // Such as "sr_RS.UTF-8@latin".
  const [, tag = '', modifier] = /^([^.@]*)[^@]*@?(.*)$/.exec(favourite ?? locale) ?? [];
  const [language, ...rest] = tag.split('_');
  const script = modifier === 'latin' ? ['Latn'] : modifier === 'cyrillic' ? ['Cyrl'] : [];
  try {
    return new Intl.Locale([language, ...script, ...rest].join('-')).toString();
  } catch {
    // Such as "C.UTF-8".
    return 'en-US';
  }
}
