import type { Answer, Body, Query } from '#api/requests.ts';
import type { FilledPath, PathOf } from './paths.ts';

export interface RequestOptions {
  signal?: AbortSignal;
  /** Reaches the service also when the page ends meanwhile, unless it is very long. */
  keepalive?: boolean;
}

export type HeaderMap = Record<string, string>;

/**
 * One request of a service for each path of its table: what is sent and what comes back have the
 * types that the service itself uses.
 */
export type TypedCall<Table, Method extends string> = <Path extends PathOf<Table, Method>>(
  path: Path | FilledPath<Path>,
  /** The query of a GET, or otherwise the JSON body. */
  data?: Method extends 'GET'
    ? Query<Table, Named<Table, Method, Path>>
    : Body<Table, Named<Table, Method, Path>>,
  headers?: HeaderMap,
  options?: RequestOptions,
) => Promise<Answer<Table, Named<Table, Method, Path>>>;

/** The same with a form as its body. */
export type FormCall<Table> = <Path extends PathOf<Table, 'POST'>>(
  path: Path | FilledPath<Path>,
  form: FormData,
  headers?: HeaderMap,
) => Promise<Answer<Table, Named<Table, 'POST', Path>>>;

type Named<Table, Method extends string, Path extends string> = `${Method} ${Path}` & keyof Table;

type AnyRequest = (
  method: string,
  path: string,
  data?: unknown,
  headers?: HeaderMap,
  options?: RequestOptions,
) => Promise<unknown>;

/** Narrows a request function to one method. */
export function typed<Table, Method extends string>(
  request: AnyRequest,
  method: Method,
): TypedCall<Table, Method> {
  return (path, data, headers, options) => request(method, path, data, headers, options) as never;
}
