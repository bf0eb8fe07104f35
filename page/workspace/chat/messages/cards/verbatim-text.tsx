/** What a tool was given or returned. Agents write Markdown, but programs don't. */
export function VerbatimText({ text }: { text: string }) {
  return (
    <pre dir="auto" className="wrap-anywhere whitespace-pre-wrap font-mono text-ds-code-small">
      {text}
    </pre>
  );
}
