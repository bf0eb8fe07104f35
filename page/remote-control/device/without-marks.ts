/** For places that can't show Markdown. */
export function withoutMarks(text: string): string {
  return text.replace(/(\*\*|`)(.+?)\1/g, '$2');
}
