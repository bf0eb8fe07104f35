/*
 * Lets tests steer a running service over HTTP. Requests below `/__control/` clear the records,
 * read them or queue faults, and a middleware records every other request except preflights and
 * applies the first fault that matches. Both lists live in the closure of one `addTestControl`
 * call, so each app has its own. The middleware has to be added before the service's routes,
 * because a route that answers first would neither be recorded nor disturbed.
 */
import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Hono } from 'hono';
import { literalPattern } from '#api/literal-pattern.ts';

/** Changes how the next matching requests are answered. */
interface Fault {
  /**
   * Compared without regard to the case used here. Without it the fault applies to any method.
   */
  method?: string;
  /** `*` matches any text. */
  path: string;
  /**
   * With neither `status` nor `body`, the service itself answers, so a fault can also just slow a
   * request down.
   */
  status?: number;
  /**
   * Sent as JSON, with status 200 unless `status` says otherwise. A 204 ignores it.
   */
  body?: unknown;
  /**
   * Passes before the connection is dropped, the fault's answer is sent or the service handles the
   * request.
   */
  delayMs?: number;
  /** Drops the connection. */
  drop?: boolean;
  /**
   * How many requests the fault applies to, 1 if left out. With 2, the first match leaves 1, and
   * the second leaves 0 and removes it.
   */
  times?: number;
}

interface SeenRequest {
  /**
   * Starts at 1 and goes on counting after a reset, so no number is given twice.
   */
  n: number;
  /**
   * In milliseconds, taken before the body is read, so a slow upload doesn't shift it.
   */
  at: number;
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  /**
   * Parsed JSON, else the plain text, or null if empty. Of a form, an object with its fields, in
   * which a file is only its name and size.
   */
  body: unknown;
}

/** What tests can do to a running service. */
export interface Control {
  /** Deletes everything stored and starts with `seed`. */
  reset(seed?: Record<string, unknown>): void | Promise<void>;
  /** Further requests below `/__control/`, by the last part of their path. */
  more?: Record<string, (body: never) => unknown>;
}

/** Adds the control requests, records all others, and applies the faults that tests ask for. */
export function addTestControl(app: Hono<{ Bindings: HttpBindings }>, control: Control): void {
  let seen: SeenRequest[] = [];
  let faults: (Fault & { times: number })[] = [];

  app.post('/__control/reset', async (context) => {
    // A request without a readable JSON body still resets, only without a seed.
    const body = await context.req.json().catch(() => ({}));
    // Both lists are replaced before the wait below, so requests that come in while
    // `control.reset` is at work already belong to the new records.
    seen = [];
    faults = [];
    await control.reset(body.seed);
    return context.json({});
  });
  app.get('/__control/requests', (context) => {
    // Numbers begin at 1, so the default of 0 returns everything. With `after=3`, the list starts
    // at request 4, which lets a test fetch only what is new.
    const after = Number(context.req.query('after') ?? 0);
    return context.json(seen.filter((request) => request.n > after));
  });
  app.post('/__control/faults', async (context) => {
    const fault = (await context.req.json()) as Fault;
    // The default stands first, so that a given `times` replaces it.
    faults.push({ times: 1, ...fault });
    return context.json({});
  });
  // The names are read once, here: an action added to `control.more` later gets no route. One
  // called `reset` or `faults` would never run, because the routes above answer first.
  for (const [name, act] of Object.entries(control.more ?? {})) {
    app.post(`/__control/${name}`, async (context) => {
      // Unlike the reset, this needs a JSON body, even if the action ignores it: parsing an empty
      // one fails.
      const answer = await act((await context.req.json()) as never);
      return context.json((answer ?? {}) as object);
    });
  }

  // Kept apart from `seen`, whose length falls back to 0 on a reset.
  let count = 0;
  app.use(async (context, next) => {
    const { method, path } = context.req;
    // Control requests must stay out of the records, and a fault for `*` must not reach them, or a
    // test could no longer lift it with a reset.
    if (method === 'OPTIONS' || path.startsWith('/__control/')) return next();
    count += 1;
    // The number and the list are both fixed before the body is read. Requests that overlap are
    // therefore stored in the order in which their bodies were complete, not always by `n`, and
    // one that a reset overtakes still goes to the old list. Reading a clone leaves the body
    // itself to the handler.
    seen.push({
      n: count,
      at: Date.now(),
      method,
      path,
      query: context.req.query(),
      headers: context.req.header(),
      body: await readForRecord(context.req.raw.clone()),
    });

    // Only one fault applies to a request, the oldest that matches. Two for the same path thus
    // work in turn: the second begins when the first is used up.
    const fault = faults.find((one) => matches(one, method, path));
    if (!fault) return next();
    // Counted before any further wait, so that two requests at the same time can't both take the
    // last use.
    fault.times -= 1;
    if (fault.times === 0) faults = faults.filter((one) => one !== fault);
    if (fault.delayMs) await new Promise((resolve) => setTimeout(resolve, fault.delayMs));
    if (fault.drop) {
      // The socket is closed without any HTTP answer. The value returned below tells the Node
      // adapter that it has nothing left to write.
      context.env.incoming.socket.destroy();
      return RESPONSE_ALREADY_SENT;
    }
    if (fault.status === undefined && fault.body === undefined) return next();
    // A 204 may have no body, and `Response.json` would throw for it.
    if (fault.status === 204) return new Response(null, { status: 204 });
    // A fault with only `status: 500` answers 500 with `{}`, and one with only a body answers 200.
    return Response.json(fault.body ?? {}, { status: fault.status ?? 200 });
  });
}

/**
 * Looks at the path without its query.
 */
function matches(fault: Fault, method: string, path: string): boolean {
  if (fault.method && fault.method.toUpperCase() !== method) return false;
  const pattern = fault.path.split('*').map(literalPattern);
  return new RegExp(`^${pattern.join('.*')}$`).test(path);
}

/**
 * Uses up the body of the request that it gets, so callers must pass a clone.
 */
async function readForRecord(request: Request): Promise<unknown> {
  if (request.headers.get('content-type')?.startsWith('multipart/form-data')) {
    const form = await request.formData();
    const fields = [...form].map(([name, value]) => [
      name,
      typeof value === 'string' ? value : { filename: value.name, size: value.size },
    ]);
    // If a field is repeated, only its last value is kept.
    return Object.fromEntries(fields);
  }
  const text = await request.text();
  try {
    // Tried whatever the content type says, so a plain text of `42` is recorded as a number.
    return JSON.parse(text);
  } catch {
    return text || null;
  }
}
