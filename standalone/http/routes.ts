import type { Context, Hono } from 'hono';
import type { Answer, Body, Query, Refusal } from '#api/requests.ts';

type ParameterNames<Path> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | ParameterNames<Rest>
  : never;

interface Call<Table, Name extends keyof Table, Caller> {
  /** The path's parameters, decoded. */
  parameters: Record<ParameterNames<Name>, string>;
  query: { [Key in keyof Query<Table, Name>]?: string };
  /** Returns all values of a repeated query parameter. */
  all(key: keyof Query<Table, Name> & string): string[];
  /** For a form, its fields and files. */
  body: Body<Table, Name>;
  caller: Caller;
  request: Request;
}

/** Use a `Response` for files and streams. */
type Reply<Given> = Given | Response;

/** Handlers by method and path, typed by the service's request table. */
export type Routes<Table, Caller> = {
  [Name in keyof Table]?: (
    call: Call<Table, Name, Caller>,
  ) => Reply<Answer<Table, Name>> | Promise<Reply<Answer<Table, Name>>>;
};

/** Thrown to answer a request with an error status. */
export class Refused extends Error {
  constructor(
    readonly status: number,
    readonly detail: Refusal['detail'],
  ) {
    super(typeof detail === 'string' ? detail : detail.message);
  }
}

export function addRoutes<Table, Caller>(
  app: Hono,
  findCaller: (context: Context) => Caller | Promise<Caller>,
  routes: Routes<Table, Caller>,
): void {
  for (const [name, handler] of Object.entries(routes)) {
    const [method = '', path = ''] = name.split(' ');
    const answer = handler as (call: unknown) => unknown;
    // A parameter called `path` may contain slashes.
    const pattern = path.replace(/\{path\}$/, ':path{.+}').replace(/\{(\w+)\}(?=\/|$)/g, ':$1');
    app.on(method, pattern, async (context) => {
      const result = await answer({
        parameters: context.req.param(),
        query: context.req.query(),
        all: (key: string) => context.req.queries(key) ?? [],
        caller: await findCaller(context),
        body: await readBody(context),
        request: context.req.raw,
      });
      if (result instanceof Response) return result;
      // The caller only needs to know that it succeeded.
      const isDone = method !== 'GET' && Object.keys(result as object).length === 0;
      return isDone ? context.body(null, 204) : context.json(result as object);
    });
  }
}

async function readBody(context: Context): Promise<unknown> {
  const type = context.req.header('content-type') ?? '';
  if (type.startsWith('multipart/form-data')) return context.req.formData();
  const text = context.req.method === 'GET' ? '' : await context.req.text();
  if (!text) return {};
  try {
    const body = JSON.parse(text);
    if (typeof body === 'object' && body !== null) return body;
  } catch {
    // Refused below, like any other text that isn't a record.
  }
  throw new Refused(400, 'The request body must be a JSON object');
}

/** Returns the text at `key`, and refuses the request without it. */
export function requiredText<Key extends string>(
  body: { [Name in Key]?: unknown },
  key: Key,
): string {
  const value = body[key];
  if (typeof value === 'string' && value.trim()) return value;
  throw new Refused(422, `${key} is missing`);
}

/** Returns the uploaded file, and refuses the request without it. */
export function requiredFile(form: FormData): File {
  const file = form.get('file');
  if (file instanceof File) return file;
  throw new Refused(422, 'file is missing');
}
