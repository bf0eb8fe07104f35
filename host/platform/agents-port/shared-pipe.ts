import type { Readable, Writable } from 'node:stream';
import type { Browser, CDPSession } from 'puppeteer-core';
import { noteOpening } from '../pages-from-outside.ts';

/** A message of the DevTools protocol. */
interface Message {
  id?: number;
  method?: string;
  params?: { sessionId?: string; targetInfo?: { targetId: string; type: string } };
  sessionId?: string;
}

interface Client {
  /** The session that the client addresses when it names none: the browser's, or a page's. */
  root: string;
  onMessage(text: string): void;
  onEnd(): void;
}

interface Session {
  client: Client;
  /** Null if it controls the whole browser. */
  targetId: string | null;
  /** Whether the client works with the page. Most are attached to all other pages, too. */
  isAtWork: boolean;
  /** Whether the client has said here where downloads go, so that the browser itself tells it about them. */
  hasDownloads?: boolean;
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
  /** By id. A client can have several. */
  private readonly sessions = new Map<string, Session>();
  private readonly toBrowser: Writable;
  private unfinished: Buffer[] = [];
  /** Agents' requests for new pages, until they are answered. */
  private readonly openings = new Map<string, () => void>();

  constructor(
    browser: Browser,
    private readonly control: CDPSession,
    /** Called when a client goes to another page. */
    private readonly onFront: (targetId: string) => void = () => {},
  ) {
    const [, , , toBrowser, fromBrowser] = browser.process()?.stdio ?? [];
    if (!toBrowser || !fromBrowser) throw new Error('The browser has no pipe');
    this.toBrowser = toBrowser as Writable;
    (fromBrowser as Readable).on('data', (bytes: Buffer) => this.read(bytes));
    fromBrowser.on('close', () => {
      const clients = new Set([...this.sessions.values()].map(({ client }) => client));
      for (const client of clients) client.onEnd();
      this.sessions.clear();
    });
  }

  get hasClients(): boolean {
    return this.sessions.size > 0;
  }

  /** Whether a client works with this page, even if it is waiting for something else. */
  isAtWork(targetId: string): boolean {
    return [...this.sessions.values()].some((one) => one.isAtWork && one.targetId === targetId);
  }

  /** Call this when clients only watch the page from now on. */
  endWork(targetId: string): void {
    for (const session of this.sessions.values()) {
      if (session.targetId === targetId) session.isAtWork = false;
    }
  }

  /** Without a page's id, the client controls the whole browser. */
  async join(
    targetId: string | null,
    events: Pick<Client, 'onMessage' | 'onEnd'>,
  ): Promise<PipeClient> {
    const { sessionId: root } = targetId
      ? await this.control.send('Target.attachToTarget', { targetId, flatten: true })
      : await this.control.send('Target.attachToBrowserTarget');
    const client = { ...events, root };
    this.sessions.set(root, { client, targetId, isAtWork: targetId !== null });
    return {
      send: (text) => this.send(client, text),
      leave: () => {
        if (this.sessions.get(root)?.client !== client) return;
        this.forget(client);
        this.control.send('Target.detachFromTarget', { sessionId: root }).catch(() => {});
      },
    };
  }

  private send(client: Client, text: string): void {
    const message: Message = JSON.parse(text);
    const sessionId = message.sessionId ?? client.root;
    const session = this.sessions.get(sessionId);
    if (session?.client === client) {
      session.isAtWork ||= message.method === 'Page.enable';
      session.hasDownloads ||= message.method === 'Browser.setDownloadBehavior';
      if (message.method === 'Page.bringToFront') this.onFront(session.targetId ?? '');
      if (message.method === 'Target.createTarget') {
        this.openings.set(`${sessionId} ${message.id}`, noteOpening(this.control));
      }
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
      if (this.hasClients) this.deliver(text);
    }
    if (start < bytes.length) this.unfinished.push(bytes.subarray(start));
  }

  private deliver(text: string): void {
    const { sessionId = '', ...message }: Message = JSON.parse(text);
    const opening = `${sessionId} ${message.id}`;
    this.openings.get(opening)?.();
    this.openings.delete(opening);
    const child = message.params?.sessionId ?? '';
    const isDetached = message.method === 'Target.detachedFromTarget';
    const ended = isDetached && this.sessions.get(child);
    if (ended && ended.client.root === child) {
      // The browser is quitting. Its pipe will close in a moment.
      if (!ended.targetId) return;
      this.forget(ended.client);
      ended.client.onEnd();
      return;
    }

    const client = this.sessions.get(sessionId)?.client;
    if (!client) {
      this.tellAboutDownload(message);
      return;
    }
    if (message.method === 'Target.attachedToTarget') {
      const { targetId: id = null, type } = message.params?.targetInfo ?? {};
      const targetId = type === 'browser' ? null : id;
      this.sessions.set(child, { client, targetId, isAtWork: false });
    }
    if (isDetached) this.sessions.delete(child);
    client.onMessage(sessionId === client.root ? JSON.stringify(message) : text);
  }

  /** The host saves what agents download. So the browser tells only the host, but they need to know, too. */
  private tellAboutDownload(message: Message): void {
    if (!message.method?.startsWith('Browser.download')) return;
    for (const [sessionId, { client, targetId, hasDownloads }] of this.sessions) {
      if (targetId || hasDownloads) continue;
      const isRoot = sessionId === client.root;
      client.onMessage(JSON.stringify(isRoot ? message : { ...message, sessionId }));
    }
  }

  private forget(client: Client): void {
    for (const [sessionId, session] of this.sessions) {
      if (session.client === client) this.sessions.delete(sessionId);
    }
  }
}
