/** Whether what the user looks for is in one of the texts. Everything matches an empty search. */
export function matchesSearch(search: string, ...texts: string[]): boolean {
  const wanted = search.trim().toLocaleLowerCase();
  return texts.some((text) => text.toLocaleLowerCase().includes(wanted));
}
