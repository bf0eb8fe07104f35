/** For tasks, chats, projects, messages and queued items. */
export function generateId(): string {
  return `${Date.now()}-${Math.floor(Math.random() * 10_000)}`;
}

/** For ids that must be unique on the services too. */
export function uniqueId(): string {
  // Pages that aren't served securely have no random UUIDs.
  return (
    globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`
  );
}
