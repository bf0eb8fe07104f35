type Listener = (...payload: unknown[]) => void;

interface Registration {
  listener: Listener;
  clearable: boolean;
  /** What `remove` finds the listener by, if not by the listener itself. */
  handler: unknown;
}

/** The page's listeners to the host's notices, in the order in which they were added. */
export class NoticeListeners {
  private readonly registrations = new Map<string, Registration[]>();

  constructor(private readonly onChange: (count: (name: string) => number) => void) {}

  add(
    name: string,
    listener: Listener,
    { clearable = false, handler = listener }: { clearable?: boolean; handler?: unknown } = {},
  ): () => void {
    const registration = { listener, clearable, handler };
    this.set(name, [...this.of(name), registration]);
    return () => this.keep(name, (other) => other !== registration);
  }

  remove(name: string, handler: unknown): void {
    this.keep(name, (registration) => registration.handler !== handler);
  }

  clear(name: string): void {
    this.keep(name, ({ clearable }) => !clearable);
  }

  emit(name: string, payload: unknown[]): void {
    for (const { listener } of this.of(name)) {
      try {
        listener(...payload);
      } catch (error) {
        // An error in one listener must not stop the others from being called.
        reportError(error);
      }
    }
  }

  private of(name: string): Registration[] {
    return this.registrations.get(name) ?? [];
  }

  private keep(name: string, isKept: (registration: Registration) => boolean): void {
    this.set(name, this.of(name).filter(isKept));
  }

  private set(name: string, registrations: Registration[]): void {
    this.registrations.set(name, registrations);
    this.onChange((counted) => this.of(counted).length);
  }
}
