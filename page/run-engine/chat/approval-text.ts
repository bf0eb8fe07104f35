/** An approval's question. What exactly the agent wants to do follows after a blank line. */
export function splitApproval(question: string): { title: string; details?: string } {
  const [, title = question, details] = /^(.+?)\n\n(.*)$/s.exec(question) ?? [];
  return { title, details };
}
