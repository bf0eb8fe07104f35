/** Returns a copy of the content in which all texts are changed, however deep inside they are. */
export function changeTexts<Content>(content: Content, change: (text: string) => string): Content {
  return JSON.parse(JSON.stringify(content), (_, value) =>
    typeof value === 'string' ? change(value) : value,
  );
}
