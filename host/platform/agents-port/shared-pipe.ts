import type { Readable, Writable } from 'node:stream';
import type { Browser, CDPSession } from 'puppeteer-core';

/** A message of the DevTools protocol. */
interface Message {
  id?: number;
  method?: string;
  params?: { sessionId?: string };
  sessionId?: string;
}

interface Client {
  /** The session that the client addresses when it names none: the browser's, or a page's. */
  root: string;
  /** Null if the client controls the whole browser. */
  targetId: string | null;
  onMessage(text: string): void;
  onEnd(): void;
}

export interface PipeClient {
  /** Sends a message to the browser as if there were no other clients. */
  send(text: string): void;
  leave(): void;
}

/**
 * Lets several programs control a browser through its only pipe, each with its own sessions. The
 * host uses the same pipe.
 */
export class SharedPipe {
  /** By session id. A client can have several sessions. */
  private readonly clients = new Map<string, Client>();
  private readonly toBrowser: Writable;
  private unfinished: Buffer[] = [];

  constructor(
    browser: Browser,
    private readonly control: CDPSession,
  ) {
    const [, , , toBrowser, fromBrowser] = browser.process()?.stdio ?? [];
    if (!toBrowser || !fromBrowser) throw new Error('The browser has no pipe');
    this.toBrowser = toBrowser as Writable;
    (fromBrowser as Readable).on('data', (bytes: Buffer) => this.read(bytes));
    fromBrowser.on('close', () => {
      for (const client of new Set(this.clients.values())) client.onEnd();
      this.clients.clear();
    });
  }

  /** Without a page's id, the client controls the whole browser. */
  async join(
    targetId: string | null,
    events: Pick<Client, 'onMessage' | 'onEnd'>,
  ): Promise<PipeClient> {
    const { sessionId: root } = targetId
      ? await this.control.send('Target.attachToTarget', { targetId, flatten: true })
      : await this.control.send('Target.attachToBrowserTarget');
    const client = { ...events, root, targetId };
    this.clients.set(root, client);
    return {
      send: (text) => this.send(client, text),
      leave: () => {
        if (this.clients.get(root) !== client) return;
        this.forget(client);
        this.control.send('Target.detachFromTarget', { sessionId: root }).catch(() => {});
      },
    };
  }

  private send(client: Client, text: string): void {
    const message: Message = JSON.parse(text);
    const sessionId = message.sessionId ?? client.root;
    if (this.clients.get(sessionId) === client) {
      this.toBrowser.write(`${JSON.stringify({ ...message, sessionId })}\0`);
      return;
    }
    const error = { code: -32001, message: 'Session with given id not found.' };
    client.onMessage(JSON.stringify({ id: message.id, error, sessionId }));
  }

  /** Messages end with a zero byte, and may arrive in pieces. */
  private read(bytes: Buffer): void {
    let start = 0;
    for (let end = bytes.indexOf(0); end !== -1; end = bytes.indexOf(0, start)) {
      const text = Buffer.concat([...this.unfinished, bytes.subarray(start, end)]).toString();
      this.unfinished = [];
      start = end + 1;
      if (this.clients.size > 0) this.deliver(text);
    }
    if (start < bytes.length) this.unfinished.push(bytes.subarray(start));
  }

  private deliver(text: string): void {
    const { sessionId = '', ...message }: Message = JSON.parse(text);
    const child = message.params?.sessionId ?? '';
    const isDetached = message.method === 'Target.detachedFromTarget';
    const ended = isDetached && this.clients.get(child);
    if (ended && ended.root === child) {
      // The browser is quitting. Its pipe will close in a moment.
      if (!ended.targetId) return;
      this.forget(ended);
      ended.onEnd();
      return;
    }

    const client = this.clients.get(sessionId);
    if (!client) return;
    if (message.method === 'Target.attachedToTarget') this.clients.set(child, client);
    if (isDetached) this.clients.delete(child);
    client.onMessage(sessionId === client.root ? JSON.stringify(message) : text);
  }

  private forget(client: Client): void {
    for (const [sessionId, owner] of this.clients) {
      if (owner === client) this.clients.delete(sessionId);
    }
  }
}
