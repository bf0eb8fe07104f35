/** What is approved, letter for letter. */
export function VerbatimDetails({ text }: { text: string }) {
  return (
    <pre
      dir="auto"
      className="max-h-32 overflow-y-auto whitespace-pre-wrap break-words rounded-field bg-ds-neutral-muted-default p-2 text-ds-code-base"
    >
      {text}
    </pre>
  );
}
