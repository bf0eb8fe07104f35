/** Whether what the user looks for is in one of the texts. Everything matches an empty search. */
export function matchesSearch(search: string, ...texts: string[]): boolean {
  const wanted = comparable(search.trim());
  return texts.some((text) => comparable(text).includes(wanted));
}

/** An "ü" can be one character or two, as in names that Mac programs have given. */
function comparable(text: string): string {
  return text.normalize('NFC').toLocaleLowerCase();
}
